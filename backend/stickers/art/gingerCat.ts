/*
 * Builds a pack of stickers by drawing one cat again and again, each time in another pose. A pose
 * goes into cat, which returns a single group holding tail, body, head and paws; the sticker's art
 * lists that group first and then the tears, hearts or signs that float free of it. Movement is
 * written as functions of t, which nothing here calls: the art is only a description. Swings and
 * hops come in whole numbers and drifting pieces return to their phase, so the end of a loop meets
 * its beginning.
 */
import {
  type Art,
  type DrawnSticker,
  disc,
  drift,
  edged,
  group,
  hop,
  line,
  type Motion,
  oval,
  pulse,
  rounded,
  wave,
} from "./drawing";
import {
  AMBER,
  BLUE,
  drop,
  type Expression,
  EYES,
  face,
  GREEN,
  heart,
  INK,
  MOUTHS,
  RED,
  ROSE,
  twinkle,
  VIOLET,
  WHITE,
  zed,
} from "./parts";

const FUR = "#F7A957";
/**
 * Darker than the head's fur, so that body, tail and arms stand out from it where they overlap.
 */
const SHADE = "#EC9440";
const STRIPES = "#C96F24";
const CREAM = "#FFF4E6";
const PINK = "#F9B4B4";

interface Pose extends Expression {
  /**
   * Spread over the default pivot near the feet, so a pose that names its own pivot replaces that
   * one.
   */
  whole?: Motion;
  /**
   * Turns about the neck at (60, 80). The paws are no part of the head and do not follow it.
   */
  head?: Motion;
  /** How far the ears droop outwards, in degrees. */
  ears?: number;
  /**
   * Has to be a whole number. After 1.25 swings the tail would end the loop 11 degrees out and
   * jump back to 0.
   */
  tailSwings?: number;
  /** These move with the head. */
  worn?: Art[];
  /**
   * Drawn last, over the belly and the head, and carried along by the motion of the whole cat.
   */
  paws?: Art[];
}

/**
 * The side is -1 for the left ear and 1 for the right. A positive turn is clockwise, so
 * multiplying by the side tips both outwards: a droop of 30 gives turns of -30 and 30. At rest the
 * lower corners lie within the head's oval, which is drawn later and covers them.
 */
function ear(side: number, droop: number): Art {
  // Mirrors an offset about the cat's middle: 19 becomes 41 on the left and 79 on the right.
  const x = (offset: number) => 60 + side * offset;
  return group(
    { pivot: [x(19), 42], turn: side * droop },
    edged(rounded(`M${x(30)} 44L${x(29)} 19L${x(9)} 32Z`, FUR, 6)),
    rounded(`M${x(26)} 36L${x(26)} 25L${x(17)} 31Z`, PINK, 3),
  );
}

/**
 * Drawn around (0, 0), so the motion's x and y say where the middle of the paw lands. The toes
 * point up until it is turned.
 */
function paw(motion: Motion): Art {
  const toes = [disc(-4, -2.6, 1.5, PINK), disc(0, -4.4, 1.5, PINK), disc(4, -2.6, 1.5, PINK)];
  return group(
    motion,
    edged({ ...disc(0, 0, 8.5, CREAM), stroke: SHADE, width: 1.4 }),
    oval(0, 2, 3.4, 2.7, PINK),
    ...toes,
  );
}

/** It reaches straight up from the shoulder until it is turned. */
function arm(x: number, turn: Motion["turn"]): Art {
  // The paw is a child of the arm and swings with it, covering the end of the line. For an arm at
  // 80 turned by 46 degrees, its middle lies 24 from the shoulder, at about (97, 75).
  return group({ x, y: 92, turn }, edged(line("M0 0L0 -22", SHADE, 13)), paw({ y: -24 }));
}

/**
 * The order of the children is the order of the layers: the tail goes behind the body, the ears
 * behind the head, and worn things over the face. What is left of the pose, eyes and mouth, goes
 * to the shared face, whose mouth is lowered to 11 to leave room for the nose.
 */
function cat({ whole, head, ears = 0, tailSwings = 1, worn = [], paws = [], ...expression }: Pose): Art {
  // With the pivot at the ground the feet hardly move when the cat is stretched. At 0.86 the top
  // of the head goes from 28 to about 39.5.
  return group(
    { pivot: [60, 110], ...whole },
    group({ pivot: [40, 103], turn: wave(0, 11, tailSwings) }, edged(line("M42 104Q20 107 20 87", SHADE, 9))),
    edged(rounded("M37 108Q34 76 60 76Q86 76 83 108Z", SHADE, 5)),
    oval(60, 98, 13, 12, CREAM),
    edged(oval(46, 108, 9, 4.6, FUR)),
    edged(oval(74, 108, 9, 4.6, FUR)),
    group(
      { pivot: [60, 80], ...head },
      ear(-1, ears),
      ear(1, ears),
      edged(oval(60, 56, 35, 28, FUR)),
      line("M60 30L60 39M52 31L53.5 38M68 31L66.5 38M26.5 54L33 55M93.5 54L87 55", STRIPES, 2.6),
      oval(60, 69, 14, 11, CREAM),
      group({ x: 60, y: 55 }, ...face(expression, 11), rounded("M-2.4 6L2.4 6L0 8.6Z", "#E57A86", 2)),
      ...worn,
    ),
    ...paws,
  );
}

/**
 * Falls twice in a loop. At a phase of 0.5 the still shows the tear halfway along and at full
 * size.
 */
const tear = (from: [number, number], to: [number, number], phase: number) =>
  group(drift(from, to, phase, 2), edged(drop()));

/**
 * Placed in the same coordinates as the head, whose top is at 28, so the brim at 33 overlaps the
 * fur. It belongs in worn, to tilt along with the head.
 */
const PARTY_HAT = group(
  { x: 60, y: 33, turn: 8 },
  edged(rounded("M-10 0L0 -20L10 0Q0 4 -10 0Z", VIOLET, 2)),
  line("M-6 -6L4 -10", AMBER, 2.6),
  edged(disc(0, -21, 3.2, ROSE)),
);

/**
 * Column, colour and phase. The column also serves as the starting angle, so the pieces do not
 * turn in step. The constant assertion keeps each row a tuple, so the colour and the numbers keep
 * their own types when taken apart.
 */
const CONFETTI = [
  [10, RED, 0.3],
  [20, GREEN, 0.65],
  [100, BLUE, 0.25],
  [110, AMBER, 0.55],
  [105, ROSE, 0.85],
] as const;

/**
 * The id becomes part of the sticker's address and the first match is served, so ids must differ
 * within the pack. Some movements rely on each other's moments: in the shock sticker the squash
 * lasts from 0.15 to 0.45 and the leap from 0.35 to 0.7, so the cat crouches before it rises. The
 * phases also decide what a still shows: the thinking cat's pupils start at their rightmost, the
 * right one at 13 + 2.4 = 15.4.
 */
export const GINGER_CAT: DrawnSticker[] = [
  {
    id: "hello",
    emoji: "👋",
    art: [
      cat({
        eyes: EYES.open,
        mouth: MOUTHS.grin,
        head: { turn: wave(-5, 3) },
        paws: [arm(80, wave(46, 16, 3))],
      }),
    ],
  },
  {
    id: "laugh",
    emoji: "😂",
    art: [
      cat({
        eyes: EYES.squeezed,
        mouth: [group({ size: wave(1.2, 0.15, 5) }, ...MOUTHS.grin)],
        whole: { turn: wave(0, 5) },
        head: { y: hop(0, -4, 5) },
        paws: [paw({ x: 48, y: 93, turn: 60 }), paw({ x: 72, y: 93, turn: -60 })],
      }),
      tear([36, 54], [8, 66], 0.5),
      tear([84, 54], [112, 66], 0.5),
    ],
  },
  {
    id: "love",
    emoji: "😍",
    art: [
      cat({
        eyes: EYES.hearts,
        mouth: MOUTHS.cat,
        head: { turn: wave(0, 6) },
        paws: [
          group({ x: 60, y: 93, size: wave(1.6, 0.14, 3) }, heart()),
          paw({ x: 43, y: 96, turn: 50, size: 0.8 }),
          paw({ x: 77, y: 96, turn: -50, size: 0.8 }),
        ],
      }),
      group(drift([106, 70], [108, 10], 0.55), group({ size: 0.7 }, edged(heart(ROSE)))),
      group(drift([12, 66], [12, 8], 0.25), group({ size: 0.6 }, edged(heart(ROSE)))),
    ],
  },
  {
    id: "cry",
    emoji: "😭",
    art: [
      cat({
        eyes: EYES.closed,
        mouth: [group({ stretch: wave(1.1, 0.2, 4) }, ...MOUTHS.wail)],
        ears: 30,
        head: { y: wave(2, 1.5, 4) },
        worn: [line("M46 61Q44 70 45 78M74 61Q76 70 75 78", "#8FD3FA", 5)],
      }),
      tear([45, 76], [40, 112], 0.4),
      tear([75, 76], [80, 112], 0.7),
    ],
  },
  {
    id: "angry",
    emoji: "😠",
    art: [
      cat({
        eyes: EYES.angry,
        mouth: MOUTHS.frown,
        ears: 22,
        tailSwings: 4,
        whole: { x: -6 },
        head: { x: wave(0, 1.4, 7), y: 2 },
      }),
      group(
        { x: 102, y: 15, turn: 15, size: wave(0.85, 0.15, 3) },
        edged(disc(0, 0, 5, WHITE)),
        edged(line("M-9 -3Q-3 -3 -3 -9M3 -9Q3 -3 9 -3M9 3Q3 3 3 9M-3 9Q-3 3 -9 3", RED, 3)),
      ),
    ],
  },
  {
    id: "sleep",
    emoji: "😴",
    art: [
      cat({
        eyes: EYES.closed,
        mouth: [group({ size: wave(0.7, 0.25) }, ...MOUTHS.round)],
        ears: 10,
        whole: { stretch: wave(0.97, 0.025) },
        head: { turn: wave(-13, 3), y: 4 },
        paws: [paw({ x: 42, y: 89, turn: 20 }), paw({ x: 56, y: 92 })],
      }),
      group(drift([92, 50], [108, 4], 0.3), zed(BLUE)),
      group(drift([92, 50], [108, 4], 0.68), group({ size: 1.3 }, zed(VIOLET))),
    ],
  },
  {
    id: "shock",
    emoji: "😱",
    art: [
      cat({
        eyes: EYES.wide,
        mouth: [group({ size: 1.3 }, ...MOUTHS.round)],
        whole: { stretch: pulse(1, 0.86, 0.15, 0.45), y: pulse(0, -7, 0.35, 0.7) },
        paws: [paw({ x: 33, y: 76, turn: wave(20, 8, 6) }), paw({ x: 87, y: 76, turn: wave(-20, 8, 6) })],
      }),
      group(
        { x: 107, y: 32, turn: 14, size: wave(1, 0.15, 2) },
        edged(line("M0 -16L0 -2", RED, 5)),
        edged(disc(0, 7, 3, RED)),
      ),
    ],
  },
  {
    id: "cool",
    emoji: "😎",
    art: [
      cat({
        eyes: [group({ y: pulse(0, -7, 0.45, 0.85) }, ...EYES.shades)],
        mouth: MOUTHS.smirk,
        tailSwings: 2,
        head: { turn: wave(4, 5, 2), y: hop(0, 2, 4) },
        paws: [paw({ x: 52, y: 93, turn: 80 }), paw({ x: 68, y: 95, turn: -80 })],
      }),
      twinkle(106, 36, 0.25),
    ],
  },
  {
    id: "party",
    emoji: "🥳",
    art: [
      cat({
        eyes: EYES.happy,
        mouth: MOUTHS.grin,
        ears: 8,
        whole: { y: hop(1, -5, 4), size: 0.95 },
        worn: [PARTY_HAT],
        paws: [arm(40, wave(-52, 12, 2)), arm(80, wave(52, 12, 2))],
      }),
      ...CONFETTI.map(([x, color, phase]) =>
        group(
          { ...drift([x, 2], [x, 66], phase), turn: (t) => x + 360 * t },
          edged(line("M-2.5 0L2.5 0", color, 4)),
        ),
      ),
    ],
  },
  {
    id: "think",
    emoji: "🤔",
    art: [
      cat({
        eyes: [-13, 13].flatMap((x) => [
          disc(x, -1, 6.5, WHITE),
          group({ x: wave(x, 2.4, 1, 0.25), y: -3 }, disc(0, 0, 3.6, INK)),
        ]),
        mouth: [line("M-4 3L5 1", INK, 2.4)],
        head: { turn: wave(-8, 3) },
        paws: [paw({ x: 70, y: hop(85, -3, 4), turn: -30 })],
      }),
      group(
        { x: 104, y: wave(28, 3, 2), turn: wave(12, 10) },
        edged(line("M-6 -10Q-5 -17 1 -16Q9 -14 5 -7Q0 -4 0 0", BLUE, 4)),
        edged(disc(0, 8, 2.6, BLUE)),
      ),
    ],
  },
  {
    id: "please",
    emoji: "🙏",
    art: [
      cat({
        eyes: [-13, 13].flatMap((x) => [
          disc(x, 0, 7.6, INK),
          group({ x, size: wave(1, 0.12, 5) }, disc(2.2, -2.6, 3, WHITE), disc(-2.6, 3, 1.5, WHITE)),
        ]),
        mouth: MOUTHS.cat,
        ears: 18,
        head: { y: pulse(0, 4, 0.2, 0.8) },
        paws: [
          group({ y: wave(0, 2.5, 3) }, paw({ x: 53, y: 90, turn: 15 }), paw({ x: 67, y: 90, turn: -15 })),
        ],
      }),
      twinkle(12, 52, 0.1, ROSE),
      twinkle(107, 70, 0.4),
    ],
  },
  {
    id: "yes",
    emoji: "✅",
    art: [
      cat({
        eyes: EYES.wink,
        mouth: MOUTHS.cat,
        whole: { x: -4 },
        head: { y: hop(0, 4, 2), turn: -4 },
        paws: [
          edged(line("M78 92Q84 99 94 98", SHADE, 12)),
          group(
            { x: 94, y: 98, turn: wave(10, 9, 2) },
            edged(line("M0 4L0 -14", STRIPES, 4)),
            edged(disc(0, -24, 14, GREEN)),
            line("M-6 -24L-2 -19L7 -29", WHITE, 3.6),
            paw({ size: 0.9 }),
          ),
        ],
      }),
    ],
  },
];
