/*
 * Draws the glyphs for playback, files and recording devices. The camcorder and the microphone are
 * lists of paths that serve both the plain glyph and its crossed-out form. For the latter the
 * drawing only sets a flag, and the renderer cuts the gap and adds the diagonal.
 */
import { box, circle, filledIn, RING } from "./drawing";
import { icon } from "./icon";

export const IconPlay = icon(
  filledIn("M7.5 5.9v12.2a.8.8 0 0 0 1.2.7l10-6.1a.8.8 0 0 0 0-1.4l-10-6.1a.8.8 0 0 0-1.2.7z"),
);
export const IconPause = icon({ solid: [box(6, 4.5, 4.3, 15, 1.4), box(13.7, 4.5, 4.3, 15, 1.4)] });

export const IconImage = icon({
  line: [
    box(3.5, 3.5, 17, 17, 3.5),
    "M3.8 17l4.3-4.3a1.5 1.5 0 0 1 2.1 0l7.4 7.4",
    "M13.7 16.2l1.8-1.8a1.5 1.5 0 0 1 2.1 0l2.7 2.7",
  ],
  solid: [circle(15.3, 8.7, 1.6)],
});
export const IconFile = icon({
  line: [
    "M13.5 3h-6A2.5 2.5 0 0 0 5 5.5v13A2.5 2.5 0 0 0 7.5 21h9a2.5 2.5 0 0 0 2.5-2.5v-10z",
    "M13.2 3.2v3.6a2 2 0 0 0 2 2h3.6",
  ],
});
/**
 * The stems at 9 and 19.5 touch the right rims of the note heads: 6.3 + 2.7 and 16.8 + 2.7.
 */
export const IconAudio = icon({
  line: ["M9 17.7V6l10.5-2.5v12.2", "M9 10l10.5-2.5", circle(6.3, 17.7, 2.7), circle(16.8, 15.7, 2.7)],
});

const CAMERA =
  "M5.5 7h1.8l1.3-2.1a1.5 1.5 0 0 1 1.3-.7h4.2a1.5 1.5 0 0 1 1.3.7L16.7 7h1.8a3 3 0 0 1 3 3v7a3 3 0 0 1-3 3h-13a3 3 0 0 1-3-3v-7a3 3 0 0 1 3-3z";

export const IconCamera = icon({ line: [CAMERA, circle(12, 13.1, 3.5)] });
export const IconCameraFlip = icon({
  line: [
    "M4 10.3a8.2 8.2 0 0 1 14.6-3.2L20 9M20.3 4.8V9h-4.2",
    "M20 13.7a8.2 8.2 0 0 1-14.6 3.2L4 15M3.7 19.2V15h4.2",
    circle(12, 12, 2.3),
  ],
});

/**
 * The lens is left open at x = 16, where the right side of the body closes it.
 */
const CAMCORDER = [
  box(2.5, 6, 13.5, 12, 3),
  "M16 10.3l4.3-2.6a.8.8 0 0 1 1.2.7v7.2a.8.8 0 0 1-1.2.7L16 13.7",
];

export const IconVideo = icon({ line: CAMCORDER });
export const IconVideoOff = icon({ line: CAMCORDER, struck: true });
export const IconVideoNote = icon({
  line: [RING],
  solid: [box(7, 9, 7, 6, 1.6), "M14.5 11.2l2.2-1.4a.4.4 0 0 1 .6.3v3.8a.4.4 0 0 1-.6.3l-2.2-1.4z"],
});

/**
 * A corner radius of 3 on a width of 6 leaves no straight top, so the capsule has round ends. The
 * cradle's lowest point is 11.5 + 6.5 = 18, where the stand begins.
 */
const MICROPHONE = [box(9, 3, 6, 11.5, 3), "M5.5 11.5a6.5 6.5 0 0 0 13 0", "M12 18v3"];

export const IconMic = icon({ line: MICROPHONE });
export const IconMicOff = icon({ line: MICROPHONE, struck: true });
