/*
 * Draws the arrows for navigation, history, transfer and screen size. Many come in pairs that are
 * mirror images or half turns of each other, so an edit to one has to be carried over to its
 * partner by hand. The exception is the tray under the two transfer arrows, which is a shared
 * constant.
 */
import { icon } from "./icon";

export const IconBack = icon({ line: ["M20 12H4", "M10.5 5.5L4 12l6.5 6.5"] });
export const IconChevron = icon({ line: ["M9.5 6l6 6-6 6"] });
export const IconChevronDown = icon({ line: ["M6 9.5l6 6 6-6"] });
export const IconArrowUpRight = icon({ line: ["M6.5 17.5l11-11", "M8.5 6.5h9v9"] });
export const IconArrowDownLeft = icon({ line: ["M17.5 6.5l-11 11", "M15.5 17.5h-9v-9"] });

export const IconReply = icon({
  line: ["M10.5 4.5L3 11.5l7.5 7v-4.2c4.6 0 7.9 1.3 10.5 4.7-.5-6-3.8-9.8-10.5-10.3z"],
});
/**
 * The reply arrow mirrored, with x becoming 24 - x: the start at 10.5 moves to 13.5 and the
 * horizontal steps change sign.
 */
export const IconForward = icon({
  line: ["M13.5 4.5l7.5 7-7.5 7v-4.2c-4.6 0-7.9 1.3-10.5 4.7.5-6 3.8-9.8 10.5-10.3z"],
});

export const IconUndo = icon({ line: ["M8.5 4.5L4 9l4.5 4.5", "M4 9h10.75a5.25 5.25 0 0 1 0 10.5H9"] });
/**
 * Mirroring the undo arrow also reverses the turn of its arc, so the sweep flag goes from 1 to 0.
 */
export const IconRedo = icon({ line: ["M15.5 4.5L20 9l-4.5 4.5", "M20 9H9.25a5.25 5.25 0 0 0 0 10.5H15"] });
export const IconReturn = icon({ line: ["M20 5.5V11a3.5 3.5 0 0 1-3.5 3.5H4", "M8.5 10L4 14.5 8.5 19"] });

export const IconRefresh = icon({ line: ["M19.7 14.2A8 8 0 1 1 18.2 7L20 9", "M20 4v5h-5"] });
export const IconRestore = icon({
  line: ["M3.8 14.3A8.5 8.5 0 1 0 5.3 6.8L3.5 9", "M3.5 4.2V9h4.8", "M12.2 8v4.3l2.8 1.7"],
});

const TRAY = "M4 15.5v2a3 3 0 0 0 3 3h10a3 3 0 0 0 3-3v-2";

export const IconDownload = icon({ line: [TRAY, "M12 3.5V15", "M7.5 10.5L12 15l4.5-4.5"] });
export const IconShare = icon({ line: [TRAY, "M12 15V3.5", "M7.5 8L12 3.5 16.5 8"] });
export const IconLogout = icon({
  line: ["M10 4H7a3 3 0 0 0-3 3v10a3 3 0 0 0 3 3h3", "M9.5 12h11", "M16 7.5l4.5 4.5-4.5 4.5"],
});

export const IconFullscreen = icon({
  line: [
    "M4 9V6a2 2 0 0 1 2-2h3",
    "M15 4h3a2 2 0 0 1 2 2v3",
    "M20 15v3a2 2 0 0 1-2 2h-3",
    "M9 20H6a2 2 0 0 1-2-2v-3",
  ],
});
/**
 * Each corner keeps the end points of its counterpart above, such as 4 9 and 9 4, but bends
 * towards the centre.
 */
export const IconFullscreenExit = icon({
  line: [
    "M4 9h3a2 2 0 0 0 2-2V4",
    "M15 4v3a2 2 0 0 0 2 2h3",
    "M20 15h-3a2 2 0 0 0-2 2v3",
    "M9 20v-3a2 2 0 0 0-2-2H4",
  ],
});
