/** The conference gets this long to say goodbye to the room. */
export const CLOSE_DELAY_MS = 350;
/** On a dead network the last request of a call hangs, and the black screen must not hang with it. */
export const GOODBYE_WAIT_MS = 3000;
