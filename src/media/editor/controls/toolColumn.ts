import { useWindowDimensions } from "../../../foundation/trackedToolkit";
import { useIsWindowLow } from "../../../uikit/frames/useIsWindowLow";

/** As wide as the narrowest phone, for which the toolbars are made. */
const TOOLS_WIDTH = 320;
const NARROWEST_PHOTO = 240;

/** On a phone on its side, tabs and tools get a column of this width beside the photo; elsewhere it is 0. */
export function useToolColumn(): number {
  const { width } = useWindowDimensions();
  return useIsWindowLow() && width >= TOOLS_WIDTH + NARROWEST_PHOTO ? TOOLS_WIDTH : 0;
}
