import { isNode } from "../runtime";

/** The app runs in a frame of the desk. */
export const isInOutline = !isNode && window.frameElement !== null;

/**
 * The frames of a page share one history, so the desk alone listens to the browser's back button. It sends this
 * event to the window of the phone in use, which cancels it if it has used the press up.
 */
export const BACK_EVENT = "deskback";
