/*
 * Draws the glyphs for calls, audio outputs and the arrangement of participants. The two handset
 * glyphs switch to a filled form through a property, while the others have one form. Repeated
 * boxes and bullets are computed from lists of coordinates, which keeps their spacing even.
 */
import { box, dot, filledIn } from "./drawing";
import { icon, iconWith } from "./icon";

const HANDSET =
  "M6.2 3.5h2.1c.6 0 1.1.4 1.3.9l1.1 3.2c.2.5 0 1.1-.4 1.4l-1.6 1.3a11.5 11.5 0 0 0 5 5l1.3-1.6c.3-.4.9-.6 1.4-.4l3.2 1.1c.5.2.9.7.9 1.3v2.1a2.7 2.7 0 0 1-2.9 2.7A15.2 15.2 0 0 1 3.5 6.4a2.7 2.7 0 0 1 2.7-2.9z";
const RINGING = ["M14.5 3.5a6.8 6.8 0 0 1 6 6", "M14.3 7a3.4 3.4 0 0 1 2.7 2.7"];

export const IconCall = iconWith("filled", { line: [HANDSET] }, filledIn(HANDSET));
/**
 * The waves are open arcs, so they stay lines when the handset is filled.
 */
export const IconPhone = iconWith(
  "filled",
  { line: [HANDSET, ...RINGING] },
  { line: [HANDSET, ...RINGING], solid: [HANDSET] },
);

export const IconSpeaker = icon({
  line: [
    "M11.5 5v14l-4.7-3.8H4.5A1.5 1.5 0 0 1 3 13.7v-3.4a1.5 1.5 0 0 1 1.5-1.5h2.3z",
    "M15.2 9.2a4.2 4.2 0 0 1 0 5.6",
    "M18.2 6.2a8.4 8.4 0 0 1 0 11.6",
  ],
});
export const IconEarpiece = icon({
  line: [box(3.5, 3, 10.5, 18, 2.5), "M7.5 6.5H10", "M17 6.2a3.4 3.4 0 0 1 0 4.6", "M19.7 4a7 7 0 0 1 0 9"],
  solid: [dot(8.75, 17.5)],
});
export const IconHeadphones = icon({
  line: ["M3.5 16v-4a8.5 8.5 0 0 1 17 0v4", box(3.5, 13.5, 4.8, 7, 2), box(15.7, 13.5, 4.8, 7, 2)],
});
export const IconBluetooth = icon({ line: ["M6.5 7.7l10.5 8.8-5.3 4.5V3L17 7.5 6.5 16.3"] });

/**
 * Each x yields a column of two boxes; flatMap merges the columns into the flat list of four paths
 * that a drawing takes.
 */
export const IconLayoutGrid = icon({
  line: [3.5, 13.5].flatMap((x) => [box(x, 3.5, 7, 7, 2), box(x, 13.5, 7, 7, 2)]),
});
export const IconLayoutStage = icon({
  line: [box(3.5, 3.5, 17, 10, 2), box(3.5, 16.5, 7, 4, 1.5), box(13.5, 16.5, 7, 4, 1.5)],
});
export const IconLayoutList = icon({
  line: ["M9.5 6h11M9.5 12h11M9.5 18h11"],
  solid: [6, 12, 18].map((y) => box(3, y - 1.7, 3.4, 3.4, 1.2)),
});
