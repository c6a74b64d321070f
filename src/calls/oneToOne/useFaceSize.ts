import { useWindowDimensions } from "../../foundation/trackedToolkit";

const SHARE_OF_WIDTH = 0.36;
const MAX_SIZE = 150;

/** How large a face stands in the middle of a call without a picture. */
export const useFaceSize = () => Math.min(SHARE_OF_WIDTH * useWindowDimensions().width, MAX_SIZE);
