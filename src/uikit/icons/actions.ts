/*
 * Draws the glyphs for common commands and notices, such as copying, deleting, searching and
 * asking for help. Each is a constant component, built once when the module loads from outlines,
 * filled areas or both. Glyphs with a round frame share one ring, which keeps them equally large
 * side by side.
 */
import { box, circle, dot, RING } from "./drawing";
import { icon } from "./icon";

export const IconCheck = icon({ line: ["M4.5 12.8l4.8 4.7L19.5 7"] });
export const IconClose = icon({ line: ["M6 6l12 12", "M18 6L6 18"] });
export const IconPlus = icon({ line: ["M12 5v14", "M5 12h14"] });
/**
 * Has no outline at all, and its circles are larger than the usual dot: a radius of 1.75 against
 * 1.15.
 */
export const IconMore = icon({ solid: [circle(12, 5, 1.75), circle(12, 12, 1.75), circle(12, 19, 1.75)] });
export const IconSearch = icon({ line: [circle(10.75, 10.75, 6.75), "M15.7 15.7l4.8 4.8"] });

/**
 * The rear sheet is an open path that stops at 15.3 on both axes, so it shows only where the front
 * sheet, which starts at 8.5, does not cover it.
 */
export const IconCopy = icon({
  line: [
    box(8.5, 8.5, 12, 12, 2.5),
    "M5 15.3A2.5 2.5 0 0 1 3.5 13V6A2.5 2.5 0 0 1 6 3.5h7A2.5 2.5 0 0 1 15.3 5",
  ],
});
export const IconPencil = icon({
  line: ["M4 20l.9-4.5L15.7 4.7a2.55 2.55 0 0 1 3.6 3.6L8.5 19.1z", "M13.8 6.6l3.6 3.6"],
});
export const IconTrash = icon({
  line: [
    "M4 6.5h16",
    "M9 6.5V5a1.5 1.5 0 0 1 1.5-1.5h3A1.5 1.5 0 0 1 15 5v1.5",
    "M5.8 6.5l.8 11.7a2.5 2.5 0 0 0 2.5 2.3h5.8a2.5 2.5 0 0 0 2.5-2.3l.8-11.7",
    "M10.1 10.7v5.6M13.9 10.7v5.6",
  ],
});
/**
 * The second half is the first turned by 180 degrees about the centre: 10.6 7.2 becomes 13.4 16.8,
 * and the signs of the relative steps flip. Change both together.
 */
export const IconLink = icon({
  line: [
    "M10.6 7.2l2-2a4.38 4.38 0 0 1 6.2 6.2l-2 2",
    "M13.4 16.8l-2 2a4.38 4.38 0 0 1-6.2-6.2l2-2",
    "M9.3 14.7l5.4-5.4",
  ],
});
export const IconScanQr = icon({
  line: [
    "M3.5 7.5V6A2.5 2.5 0 0 1 6 3.5h1.5M16.5 3.5H18A2.5 2.5 0 0 1 20.5 6v1.5",
    "M20.5 16.5V18a2.5 2.5 0 0 1-2.5 2.5h-1.5M7.5 20.5H6A2.5 2.5 0 0 1 3.5 18v-1.5",
  ],
  solid: [
    box(7.2, 7.2, 4, 4, 1),
    box(12.8, 7.2, 4, 4, 1),
    box(7.2, 12.8, 4, 4, 1),
    dot(14, 14),
    dot(15.9, 15.9),
  ],
});

/**
 * Four keys 3.5 apart, with their middle at 12, the centre of the case.
 */
export const IconKeyboard = icon({
  line: [box(2.5, 5.5, 19, 13, 2.5), "M8.5 15h7"],
  solid: [6.75, 10.25, 13.75, 17.25].map((x) => dot(x, 10.2)),
});
export const IconBackspace = icon({
  line: [
    "M9.2 5.5h9.3A2.5 2.5 0 0 1 21 8v8a2.5 2.5 0 0 1-2.5 2.5H9.2a2 2 0 0 1-1.5-.7L2.7 12l5-5.8a2 2 0 0 1 1.5-.7z",
    "M11.5 9.5l5 5M16.5 9.5l-5 5",
  ],
});

export const IconInfo = icon({ line: [RING, "M12 11.3v5.2"], solid: [dot(12, 7.9)] });
export const IconHelpCircle = icon({
  line: [RING, "M9.4 9.6a2.65 2.65 0 1 1 4 2.3c-.9.5-1.4 1-1.4 1.7"],
  solid: [dot(12, 16.7)],
});
export const IconClock = icon({ line: [RING, "M12 7v5.2l3.3 2"] });
/**
 * The bar runs from rim to rim: its ends lie 6.3 × √2, about 8.9, from the centre of a ring of
 * radius 9. The bar of the next glyph stays well inside.
 */
export const IconBan = icon({ line: [RING, "M5.7 5.7l12.6 12.6"] });
export const IconBlock = icon({ line: [RING, "M7.8 12h8.4"] });
export const IconCopyright = icon({ line: [RING, "M14.7 9.4a3.75 3.75 0 1 0 0 5.2"] });
export const IconFlag = icon({
  line: ["M5 21V4.5", "M5 4.5c5-2.6 8.5 2.6 14 0v10c-5.5 2.6-9-2.6-14 0"],
});
