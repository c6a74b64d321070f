// Each kind of mood has a sticker: a ginger cat that makes the face, with the kind's name above it.

import type { MoodKindCode } from "../../../uikit/moods/kinds";
import { type CatPose, cat, paw, raisedPaw, TEAR } from "./cat";
import { type Attributes, group, path, repainted, type Shape, WHITE, withHalo } from "./svgShapes";

/**
 * It reaches from y = -8 to y = 138, where the cat's body ends, and the name takes the part at the
 * top. MOOD_HINT_ASPECT repeats the ratio 146 / 120 and must change along with it.
 */
export const MOOD_HINT_VIEWBOX = "0 -8 120 146";

export type DrawnMoodKind = Exclude<MoodKindCode, "custom">;

const RED = "#E8473C";
const AMBER = "#F59E0B";
const BLUE = "#2F7FD8";
const VIOLET = "#8B5CF6";
const ROSE = "#EC4899";
const LETTER_COLORS = [RED, AMBER, "#22A06B", BLUE, VIOLET, ROSE];

/**
 * Out of the 120 units of the view box, this leaves 4 at each side.
 */
const NAME_WIDTH = 112;
/** Any higher, and the top of the view box would cut the raised end of a long name. */
const NAME_BASELINE = 12;
/**
 * The room given to a letter as a share of the font size: at size 17 the letters stand 10.54
 * apart.
 */
const ADVANCE_PER_SIZE = 0.62;
const MIN_FONT_SIZE = 11;
const MAX_FONT_SIZE = 17;
/**
 * 112 / (11 * 0.62) is 16.4, so 16 letters fit at the smallest size.
 */
const MAX_LETTERS = Math.floor(NAME_WIDTH / (MIN_FONT_SIZE * ADVANCE_PER_SIZE));
const CUT_OUT_EDGE = 12;
const ORNAMENT_HALO = 2.4;

function letter(text: string, x: number, y: number, size: number, paint: Attributes): Shape {
  return {
    tag: "text",
    text,
    attributes: { x, y, "font-family": "sans-serif", "font-weight": 900, "font-size": size, ...paint },
  };
}

/**
 * The halo's width is divided by the scale because the transform scales strokes too: at scale 1.4
 * a width of 1.71 is drawn as 2.4.
 */
const ornament = (outline: string) => (x: number, y: number, scale: number, fill: string) =>
  withHalo(path(outline, { fill, transform: `translate(${x} ${y}) scale(${scale})` }), ORNAMENT_HALO / scale);

const heart = ornament("M0 -3C-2 -7 -8 -6 -8 -1C-8 4 0 8 0 10C0 8 8 4 8 -1C8 -6 2 -7 0 -3Z");
const star = ornament("M0 -9L2.6 -3L9 -2.8L4 1.4L5.6 8L0 4.4L-5.6 8L-4 1.4L-9 -2.8L-2.6 -3Z");
const zed = (x: number, y: number, size: number, fill: string, halo: number) =>
  withHalo(letter("Z", x, y, size, { fill }), halo);

/** The tilt is in degrees, clockwise. The decorations do not tilt with the cat. */
const POSES: Record<DrawnMoodKind, CatPose & { tilt?: number; decorations?: Shape[] }> = {
  wink: { eyes: "wink", mouth: "smirk", tilt: -4 },
  smile: { eyes: "happy", mouth: "grin" },
  angry: { eyes: "angry", mouth: "pout", ears: "flat", cheeks: "puffed" },
  cry: { eyes: "closed", mouth: "sad", ears: "flat", extras: [TEAR, ...paw(86, 82, -25)] },
  kiss: { eyes: "closed", mouth: "kiss", extras: paw(82, 98, -15), decorations: heart(100, 46, 1.4, RED) },
  surprised: {
    eyes: "wide",
    mouth: "o",
    decorations: [...star(18, 40, 1, AMBER), ...star(102, 30, 0.8, VIOLET)],
  },
  cute: {
    eyes: "happy",
    mouth: "w",
    tilt: 5,
    extras: raisedPaw(94, 106),
    decorations: [...heart(18, 46, 0.9, ROSE), ...star(24, 30, 0.7, AMBER)],
  },
  sleepy: {
    eyes: "closed",
    mouth: "w",
    tilt: -12,
    extras: [...paw(32, 100, 30), ...paw(46, 106, 20)],
    decorations: [...zed(98, 40, 20, BLUE, 5), ...zed(88, 26, 14, VIOLET, 4)],
  },
  laugh: { eyes: "happy", mouth: "laugh", extras: paw(78, 98, -30), decorations: heart(18, 44, 0.9, AMBER) },
};

/** Drawn under the cat, these give it the white border of a cut-out sticker. */
function cutOut(shape: Shape): Shape {
  // Half of an edge of 12 shows outside the shape. A shape with a stroke of its own keeps that
  // width, so whiskers and mouths get no thick border.
  const width = shape.attributes["stroke-width"] ?? CUT_OUT_EDGE;
  // The copy drops the opacity, so that the border is solid even around the half-transparent
  // cheeks.
  return repainted(shape, {
    stroke: WHITE,
    "stroke-width": width,
    "stroke-linejoin": "round",
    opacity: undefined,
  });
}

/**
 * Looks for the largest size, rounded down to a tenth, at which the name fits the width. Ten
 * letters would allow 18 and are held to 17; eleven get 16.4; twenty are cut to 15 and an
 * ellipsis, which fit at 11.2. Spreading the string counts a character of two code units, such as
 * an emoji, as one letter and never cuts it in half.
 */
export function fitLetters(label: string): { letters: string[]; size: number } {
  const all = [...label];
  const letters = all.length > MAX_LETTERS ? [...all.slice(0, MAX_LETTERS - 1), "…"] : all;
  const fitting = Math.floor((NAME_WIDTH / (letters.length * ADVANCE_PER_SIZE)) * 10) / 10;
  return { letters, size: Math.min(MAX_FONT_SIZE, Math.max(MIN_FONT_SIZE, fitting)) };
}

function word(label: string): Shape[] {
  const { letters, size } = fitLetters(label);
  const pairs = letters.map((text, index) => {
    // Centres the row on x = 60: three letters at size 17 stand at 49.46, 60 and 70.54.
    const x = 60 + (index - (letters.length - 1) / 2) * size * ADVANCE_PER_SIZE;
    const paint = { fill: LETTER_COLORS[index % LETTER_COLORS.length], "text-anchor": "middle" };
    return withHalo(letter(text, x, NAME_BASELINE, size, paint), size * 0.32);
  });
  // All halos lie below all letters, or each would bite into the wide letter before it.
  return [...pairs.map(([halo]) => halo), ...pairs.map(([, face]) => face)];
}

export function moodHintSvg(kind: DrawnMoodKind, label: string): string {
  const { tilt = 0, decorations = [], ...pose } = POSES[kind];
  const shapes = cat(pose);
  // All the white copies of the cat lie under all its parts, or the border of one part would cover
  // its neighbour.
  const layers = [
    group([...shapes.map(cutOut), ...shapes], `rotate(${tilt} 60 80)`),
    group(decorations),
    group(word(label), `rotate(-5 60 ${NAME_BASELINE})`),
  ];
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="${MOOD_HINT_VIEWBOX}">${layers.join("")}</svg>`;
}
