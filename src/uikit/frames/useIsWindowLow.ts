import { useWindowDimensions } from "../../foundation/trackedToolkit";

/** A window that is lower than this, as on a phone turned sideways, has no room for a picture above its controls. */
const LOWEST_COLUMN_WINDOW = 480;

export const useIsWindowLow = () => useWindowDimensions().height < LOWEST_COLUMN_WINDOW;
