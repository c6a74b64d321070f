/*
 * Draws the glyphs for chats, delivery ticks, reactions and notifications. The bubble and the bell
 * are shared shapes: the bubble gives an outlined, a filled and a warning form, the bell a plain
 * and a crossed-out one. The chat and tick glyphs take a boolean property that picks their second
 * form at each render.
 */
import { box, circle, dot, filledIn, RING } from "./drawing";
import { icon, iconWith } from "./icon";

const BUBBLE =
  "M12 3.8c5 0 9 3.4 9 7.7s-4 7.7-9 7.7c-1 0-2-.1-2.9-.4L4.3 20.5l1.1-3.8C3.9 15.3 3 13.5 3 11.5c0-4.3 4-7.7 9-7.7z";

export const IconChat = iconWith("filled", { line: [BUBBLE] }, filledIn(BUBBLE));
export const IconMessageWarning = icon({ line: [BUBBLE, "M12 7.8v4"], solid: [dot(12, 15)] });

export const IconSend = icon({ line: ["M6.8 12L4 4.2 21 12 4 19.8z", "M6.8 12h6"] });
export const IconAttach = icon({
  line: [
    "M19.8 11.7l-7.4 7.4a5.1 5.1 0 0 1-7.2-7.2l7.6-7.6a3.4 3.4 0 0 1 4.8 4.8L10 16.7a1.7 1.7 0 0 1-2.4-2.4l6.8-6.8",
  ],
});
/**
 * The double form moves the first tick 3 to the left and adds a second whose short arm is cut to a
 * stub. At full length that arm would start near 8 12.8 and cross the first tick's long arm.
 */
export const IconTicks = iconWith(
  "double",
  { line: ["M5 12.8L9.2 17 19 7"] },
  { line: ["M2 12.8L6.2 17 16 7", "M11.6 16.4l.6.6L22 7"] },
);
export const IconPin = icon({
  line: [
    "M14.5 3.5l6 6-1.7.6-3.2 3.2c.4 2-.1 3.7-1.4 5.2L5.5 9.8C7 8.5 8.7 8 10.7 8.4l3.2-3.2z",
    "M9.8 14.2L4 20",
  ],
});
/**
 * The heads are both outlined and filled, which makes them solid with the set's stroke around
 * them; the tails are strokes alone.
 */
export const IconQuote = icon({
  line: [
    "M9.8 10c0 4.2-1.6 6.7-4.8 8",
    "M19.8 10c0 4.2-1.6 6.7-4.8 8",
    circle(7, 9.5, 2.8),
    circle(17, 9.5, 2.8),
  ],
  solid: [circle(7, 9.5, 2.8), circle(17, 9.5, 2.8)],
});

export const IconSmile = icon({
  line: [RING, "M8.3 14.3a4.4 4.4 0 0 0 7.4 0"],
  solid: [dot(9, 9.8), dot(15, 9.8)],
});
/**
 * The face is an open arc that leaves out the upper right quarter, where the plus stands. Eyes and
 * mouth are centred on 11.25, a little left of the grid's centre.
 */
export const IconReactionAdd = icon({
  line: ["M19.4 11.7A8.2 8.2 0 1 1 12.3 4.6", "M7.9 15a4 4 0 0 0 6.7 0", "M18.5 2.7v5.6M15.7 5.5h5.6"],
  solid: [dot(8.5, 10.9), dot(14, 10.9)],
});
export const IconStreak = icon({
  line: [
    "M12.5 3c.3 2.7 1.9 4.2 3.5 5.8s2.8 3.2 2.8 5.5a6.8 6.8 0 0 1-13.6 0c0-2 .8-3.7 2.1-5 .3 1.2 1 2 1.9 2.4C8.7 8.2 9.8 5 12.5 3z",
  ],
  solid: ["M12.2 13.2c1.3 1.1 2.2 2 2.2 3.1a2.4 2.4 0 0 1-4.8 0c0-1.2 1.2-1.9 2.6-3.1z"],
});
/**
 * The small star is filled, as an outline at 8 units across would leave hardly any room inside.
 */
export const IconSparkles = icon({
  line: ["M10 6c.7 4.6 2.4 6.3 7 7-4.6.7-6.3 2.4-7 7-.7-4.6-2.4-6.3-7-7 4.6-.7 6.3-2.4 7-7z"],
  solid: ["M18 2c.5 2.7 1.3 3.5 4 4-2.7.5-3.5 1.3-4 4-.5-2.7-1.3-3.5-4-4 2.7-.5 3.5-1.3 4-4z", dot(19, 18.5)],
});

const BELL = [
  "M12 3.2a5.8 5.8 0 0 1 5.8 5.8v3.3c0 1.7.7 3.2 2 4.7H4.2c1.3-1.5 2-3 2-4.7V9A5.8 5.8 0 0 1 12 3.2z",
  "M10 20.2a2.9 2.9 0 0 0 4 0",
];

export const IconBell = icon({ line: BELL });
export const IconBellOff = icon({ line: BELL, struck: true });
export const IconMegaphone = icon({
  line: [
    "M17.5 4.5v14c-2.7-2.4-5.5-3.7-8.5-3.7H6.3a3.3 3.3 0 0 1 0-6.6H9c3 0 5.8-1.3 8.5-3.7z",
    "M7.3 15l1.2 4.2a1.5 1.5 0 0 0 2.9-.8l-.9-3.3",
    "M20.7 9.8v3.4",
  ],
});
export const IconMail = icon({
  line: [box(3, 5, 18, 14, 3), "M3.5 7.8l7.3 4.9a2.2 2.2 0 0 0 2.4 0l7.3-4.9"],
});
/**
 * The hole shares its centre, 12 10, with the arc of the pin's head, so the rim is equally wide
 * around it.
 */
export const IconMapPin = icon({
  line: ["M12 21.2c4.6-3.9 7-7.5 7-11.2a7 7 0 0 0-14 0c0 3.7 2.4 7.3 7 11.2z", circle(12, 10, 2.5)],
});
