/*
 * Draws the glyphs for a text and picture editor: alignment, type, drawing tools and image
 * transformations. None has a second form, so each is a plain list of strokes, with a filled area
 * just in the flip glyph.
 */
import { box } from "./drawing";
import { icon } from "./icon";

/**
 * The first and third of four text lines. The alignment glyphs add the short second and fourth, 10
 * wide against 16, and differ only in where these start: 4, 7 or 10.
 */
const FULL_LINES = "M4 5h16M4 14.3h16";

export const IconAlignLeft = icon({ line: [FULL_LINES, "M4 9.7h10M4 19h10"] });
export const IconAlignCenter = icon({ line: [FULL_LINES, "M7 9.7h10M7 19h10"] });
export const IconAlignRight = icon({ line: [FULL_LINES, "M10 9.7h10M10 19h10"] });

export const IconType = icon({ line: ["M5 7.5v-3h14v3", "M12 4.5v15", "M9 19.5h6"] });
/**
 * The bowl of the small letter takes two half arcs, because an SVG arc that ends where it starts
 * draws nothing. It is 7 high, like the stem beside it.
 */
export const IconTextFormat = icon({
  line: [
    "M2.5 18.5l5-13 5 13",
    "M4.2 14.3h6.6",
    "M21.5 11.5v7",
    "M21.5 15a3.2 3.5 0 1 0-6.4 0 3.2 3.5 0 0 0 6.4 0",
  ],
});

export const IconBrush = icon({
  line: [
    "M9.6 12.3l8-8.2a1.7 1.7 0 0 1 2.5 2.3l-7.5 8.8",
    "M3.5 19.5c2.8-1.4.7-6 4.7-6.5a3.6 3.6 0 0 1 3.8 3.7c-.3 3.8-5.3 4.6-8.5 2.8z",
  ],
});
export const IconHighlighter = icon({
  line: [
    "M8.5 10.5l7-6.5a1.7 1.7 0 0 1 2.3 0L20 6.2a1.7 1.7 0 0 1 0 2.3l-6.5 7z",
    "M8.5 10.5l-1.3 4 2.3 2.3 4-1.3",
    "M7.2 14.5l-3.7 3.8h4.5l1.5-1.5",
    "M13 20.5h7.5",
  ],
});
export const IconEraser = icon({
  line: [
    "M8 20l-4-4a2 2 0 0 1 0-2.8l8.7-8.7a2 2 0 0 1 2.8 0L20 9a2 2 0 0 1 0 2.8L11.8 20",
    "M8 20h12",
    "M7.8 9.4l7.3 7.3",
  ],
});
export const IconDroplet = icon({
  line: [
    "M12 3c4.2 4.2 6.6 7.7 6.6 11.2a6.6 6.6 0 0 1-13.2 0C5.4 10.7 7.8 7.2 12 3z",
    "M9 14.5a3.1 3.1 0 0 0 2.5 2.8",
  ],
});

export const IconCrop = icon({
  line: ["M6.5 2.5V15A2.5 2.5 0 0 0 9 17.5h12.5", "M2.5 6.5H15A2.5 2.5 0 0 1 17.5 9v12.5"],
});
export const IconRotateLeft = icon({
  line: [box(3.5, 11, 11.5, 9.5, 2.2), "M20.5 13v-1.5a6 6 0 0 0-6-6H10", "M12.5 2.9L9.9 5.5l2.6 2.6"],
});
/**
 * The right triangle is listed twice, as outline and as area: without the outline it would look
 * smaller than the open one on the left.
 */
export const IconFlipH = icon({
  line: ["M12 3v2.5M12 9v1.5M12 14v1.5M12 19v2", "M8.5 7v10.5H3z", "M15.5 7v10.5H21z"],
  solid: ["M15.5 7v10.5H21z"],
});
