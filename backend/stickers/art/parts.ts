// What the stickers share. Each part is drawn around (0, 0) and put in its place by a group.

import { type Art, disc, edged, group, line, oval, pulse, rounded, shape, wave } from "./drawing";

export const INK = "#3A2A22";
export const WHITE = "#FFFFFF";
export const RED = "#F0524A";
export const AMBER = "#FFC53D";
export const GREEN = "#3DB77E";
export const BLUE = "#4BA3F0";
export const VIOLET = "#8B6CF6";
export const ROSE = "#F472A8";
export const BLUSH = "#F98F8F";
const WATER = "#6EC3F7";
const THROAT = "#8F2F3A";

/**
 * Is 20 wide, so a size of 1.6 makes it 32.
 */
const HEART = "M0 -4C-2 -9 -10 -8 -10 -2C-10 4 -2 8 0 10C2 8 10 4 10 -2C10 -8 2 -9 0 -4Z";

export const heart = (fill = RED) => shape(HEART, fill);
export const sparkle = (fill = AMBER) => rounded("M0 -7Q1 -1 7 0Q1 1 0 7Q-1 1 -7 0Q-1 -1 0 -7Z", fill, 1.5);
export const drop = () => shape("M0 -6Q5 0 4 3Q3 6 0 6Q-3 6 -4 3Q-5 0 0 -6Z", WATER);
export const zed = (color: string) => edged(line("M-4 -4L4 -4L-4 4L4 4", color, 2.8));
/**
 * Swells between 0.45 and 1.15 twice in a loop and never vanishes. The phase picks the size in the
 * still: 0.25 gives the largest.
 */
export const twinkle = (x: number, y: number, phase: number, fill = AMBER) =>
  group({ x, y, size: wave(0.8, 0.35, 2, phase) }, edged(sparkle(fill)));

/**
 * Calls the eye for -13 and then for 13. Adding a multiple of the side moves a point outwards,
 * subtracting it moves it towards the nose.
 */
const bothEyes = (eye: (x: number, side: number) => Art[]) => [-1, 1].flatMap((side) => eye(13 * side, side));
const openEye = (x: number) => [oval(x, 0, 4, 5.2, INK), disc(x + 1.3, -1.9, 1.6, WHITE)];
const happyEye = (x: number) => [line(`M${x - 5} 2Q${x} -5 ${x + 5} 2`, INK, 2.8)];

/**
 * The open pair blinks once, flattened to a tenth at 0.665; the wink calls the eye functions
 * directly, so its open eye does not blink. Stickers share these arrays, so they must not be
 * edited in place.
 */
export const EYES = {
  open: [group({ stretch: pulse(1, 0.1, 0.6, 0.73) }, ...bothEyes(openEye))],
  happy: bothEyes(happyEye),
  closed: bothEyes((x) => [line(`M${x - 5} 0Q${x} 5 ${x + 5} 0`, INK, 2.8)]),
  squeezed: bothEyes((x, side) => [
    line(`M${x + 4 * side} -4L${x - 4 * side} 0L${x + 4 * side} 3`, INK, 2.8),
  ]),
  wink: [...happyEye(-13), ...openEye(13)],
  angry: bothEyes((x, side) => [
    oval(x, 1.5, 3.6, 4, INK),
    line(`M${x + 7 * side} -7L${x - 6 * side} -2`, INK, 3),
  ]),
  wide: bothEyes((x) => [
    disc(x, -1, 8, WHITE),
    group({ x, y: -1, size: wave(1, 0.25, 4) }, disc(0, 0, 3.8, INK)),
  ]),
  hearts: bothEyes((x) => [group({ x, y: -1, size: wave(0.75, 0.14, 3) }, heart())]),
  shades: [
    rounded("M-23 -5L-4 -5Q-4 7 -13 7Q-23 7 -23 -5ZM23 -5L4 -5Q4 7 13 7Q23 7 23 -5Z", INK, 2),
    line("M-29 -5L29 -5", INK, 2.6),
    line("M-18 2L-14 -2M8 2L12 -2", WHITE, 1.6),
  ],
};

/**
 * Mouths hang from about y = 0, so one that is stretched opens downwards: the wail's lower edge
 * goes from 8 to 10.4 at 1.3.
 */
export const MOUTHS = {
  cat: [line("M-7 0Q-3.5 5 0 0Q3.5 5 7 0", INK, 2.2)],
  smile: [line("M-5 0Q0 5 5 0", INK, 2.4)],
  smirk: [line("M-5 2Q3 5 8 -1", INK, 2.4)],
  grin: [rounded("M-7 0L7 0Q6 9 0 9Q-6 9 -7 0Z", THROAT, 1.5), oval(0, 7, 3.6, 2.2, BLUSH)],
  frown: [line("M-5 4Q0 -1 5 4", INK, 2.4)],
  wail: [rounded("M-7 8Q-6 0 0 0Q6 0 7 8Z", THROAT, 2)],
  round: [oval(0, 4, 3.6, 4.6, THROAT)],
};

export interface Expression {
  eyes: Art[];
  mouth: Art[];
}

/** The eyes stand on y = 0. */
export function face({ eyes, mouth }: Expression, mouthY = 7): Art[] {
  // The cheeks come first, so that wide eyes or shades lie over them. Only the mouth is shifted;
  // the eyes already have their places.
  return [oval(-21, 8, 4.8, 3, BLUSH), oval(21, 8, 4.8, 3, BLUSH), ...eyes, group({ y: mouthY }, ...mouth)];
}
