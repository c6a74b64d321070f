/*
 * Draws a pack of everyday things, each of them wearing a face from the shared parts. A sticker is
 * mostly one main group, whose children move together, with steam, sparks or twinkles listed
 * before it to lie behind or after it to lie in front. Where the main group has an x and y, its
 * children are drawn around (0, 0); where it has only a pivot, they are in the coordinates of the
 * canvas. The numbers given to the face follow whichever of the two applies.
 */
import {
  type DrawnSticker,
  disc,
  drift,
  edged,
  group,
  hop,
  line,
  oval,
  pulse,
  rounded,
  shape,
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
  MOUTHS,
  RED,
  ROSE,
  twinkle,
  VIOLET,
  WHITE,
  zed,
} from "./parts";

const ORANGE = "#FF9A3C";
const YELLOW = "#FFE07A";
/**
 * Also colours the streaks behind the rocket, so a change here shows in both stickers.
 */
const CLOUD = "#BFD3EA";
const CLAY = "#E0814F";
/**
 * Not the cream of the cat, which has a constant of the same name and a slightly different value
 * in its own module.
 */
const CREAM = "#FFF1DC";

/**
 * The point given is the middle between the eyes. The size scales the distances too: at 0.8 the
 * eyes stand 10.4 to either side instead of 13, and the mouth hangs 5.6 below instead of 7.
 */
const faceAt = (x: number, y: number, size: number, expression: Expression) =>
  group({ x, y, size }, ...face(expression));

/** The outline through points that stand evenly around (0, 0), at the radii in turn. */
function spikes(count: number, ...radii: number[]): string {
  // The count is that of the repeats, not of the points: 5 with two radii makes 10 points, 36
  // degrees apart.
  const points = Array.from({ length: count * radii.length }, (_, index) => {
    // Points are spaced evenly whatever their radius, so an outline turned by 360 / count degrees
    // looks the same again. The sun and the cactus flower rely on it: with 12 rays a turn of 60
    // degrees per loop moves on by two rays, and with 5 petals 72 degrees moves on by one, so
    // neither jumps when the loop restarts.
    const angle = (2 * Math.PI * index) / (count * radii.length);
    // With radii 43 and 25 the even points are tips and the odd ones notches. The fallback is not
    // reached: the remainder stays within the list, and an empty list makes no points.
    const radius = radii[index % radii.length] ?? 0;
    // Starts at the top and runs clockwise: y grows downwards, hence the minus before the cosine.
    // Rounding also turns leftovers such as 3e-15, which the sine of a half turn brings, into a
    // plain 0.0 without an exponent.
    return `${(radius * Math.sin(angle)).toFixed(1)} ${(-radius * Math.cos(angle)).toFixed(1)}`;
  });
  // For 5, 43 and 25 the path begins with M0.0 -43.0L14.7 -20.2, and Z draws the last side back to
  // the first tip.
  return `M${points.join("L")}Z`;
}

/**
 * Used for both the outer and the inner flame. Its lowest point is (0, 34), which both groups take
 * as their pivot, so the flames flicker upwards from a common base. If the outline changes, the
 * pivots must follow. At 0.76 the inner flame, unstretched, reaches from 34 up to about -27
 * instead of -46.
 */
const FLAME =
  "M2 -46C10 -32 24 -26 24 -12Q30 -16 30 -24C46 -2 40 34 0 34C-36 34 -44 4 -28 -18Q-26 -8 -20 -6C-24 -24 -8 -30 2 -46Z";

/**
 * Rises straight up, since both ends share one x. The cup comes later in the list and covers the
 * start of the way. A phase of 0.35 puts the wisp at 40 - 30 * 0.35 = 29.5 in the still.
 */
const steam = (x: number, phase: number) =>
  group(drift([x, 40], [x, 10], phase), edged(line("M0 8Q-5 4 0 0Q5 -4 0 -8", "#C9B8AA", 3.4)));

/**
 * Several stickers depend on order and timing. The gift's heart is listed before the box, which
 * hides it until 0.3, while the lid begins to lift at 0.2; at t = 0 the gift is therefore closed.
 * The beating heart multiplies two pulses that meet at 0.3, where both are 1, so it swells to 1.12
 * at 0.2 and to 1.09 at 0.4 without a jump. The rocket is drawn upright and turned by 45 degrees,
 * and its face is turned back by 45 to stay level.
 */
export const LITTLE_THINGS: DrawnSticker[] = [
  {
    id: "sun",
    emoji: "☀️",
    art: [
      group(
        { x: 60, y: 60 },
        group({ turn: (t) => 60 * t, size: wave(1, 0.03, 2) }, edged(rounded(spikes(12, 48, 36), ORANGE))),
        disc(0, 0, 33, AMBER),
        group({ turn: wave(0, 7) }, faceAt(0, -3, 1, { eyes: EYES.happy, mouth: MOUTHS.grin })),
      ),
    ],
  },
  {
    id: "rain",
    emoji: "🌧️",
    art: [
      ...[0.35, 0.7, 0.45, 0.6].map((phase, index) =>
        group(drift([33 + 18 * index, 72], [29 + 18 * index, 116], phase, 2), edged(drop())),
      ),
      group(
        { x: wave(0, 3), y: wave(0, 1.5, 2) },
        edged(shape("M30 76C6 76 6 44 28 42C28 14 68 8 78 34C112 26 122 76 90 76Z", CLOUD)),
        faceAt(58, 52, 0.95, { eyes: EYES.open, mouth: MOUTHS.frown }),
      ),
    ],
  },
  {
    id: "heart",
    emoji: "❤️",
    art: [
      group(
        { x: 60, y: 58, size: (t) => pulse(1, 1.12, 0.1, 0.3)(t) * pulse(1, 1.09, 0.3, 0.5)(t) },
        edged(
          shape(
            "M0 -22C-10 -46 -46 -40 -46 -10C-46 16 -12 34 0 44C12 34 46 16 46 -10C46 -40 10 -46 0 -22Z",
            RED,
          ),
        ),
        line("M-36 -14Q-35 -25 -25 -27", "#FFB3AE", 4.5),
        faceAt(0, 0, 1, { eyes: EYES.happy, mouth: MOUTHS.smile }),
      ),
      twinkle(102, 94, 0.2),
      twinkle(18, 92, 0.6, ROSE),
    ],
  },
  {
    id: "coffee",
    emoji: "☕",
    art: [
      steam(42, 0.35),
      steam(56, 0.65),
      steam(70, 0.45),
      edged(oval(57, 104, 42, 7, "#9CCBF5")),
      group(
        { pivot: [56, 102], turn: wave(0, 4) },
        edged(line("M86 58C112 54 110 88 82 86", BLUE, 7)),
        edged(rounded("M24 48L88 48Q92 100 56 100Q20 100 24 48Z", BLUE)),
        edged(oval(56, 48, 34, 8, "#CDE6FC")),
        oval(56, 49, 28, 5, "#7A4A2E"),
        faceAt(56, 72, 0.95, { eyes: EYES.closed, mouth: MOUTHS.smile }),
      ),
    ],
  },
  {
    id: "fire",
    emoji: "🔥",
    art: [
      group(
        { x: 60, y: 74, pivot: [0, 34], size: 1.1, stretch: wave(1.04, 0.05, 4), turn: wave(0, 3, 3) },
        edged(shape(FLAME, "#F7653B")),
        group({ pivot: [0, 34], size: 0.76, stretch: wave(1, 0.08, 4, 0.3) }, shape(FLAME, AMBER)),
        faceAt(0, 12, 0.8, { eyes: EYES.angry, mouth: MOUTHS.grin }),
      ),
      group(drift([26, 44], [20, 6], 0.4, 2), edged(disc(0, 0, 3, ORANGE))),
      group(drift([90, 38], [98, 4], 0.6, 2), edged(disc(0, 0, 3.6, AMBER))),
    ],
  },
  {
    id: "star",
    emoji: "⭐",
    art: [
      group(
        { x: 60, y: hop(66, -7, 2), turn: wave(0, 14) },
        edged(rounded(spikes(5, 43, 25), AMBER, 10)),
        faceAt(0, -2, 0.85, { eyes: EYES.wink, mouth: MOUTHS.grin }),
      ),
      twinkle(18, 22, 0.2, VIOLET),
      twinkle(102, 20, 0.6, ROSE),
    ],
  },
  {
    id: "moon",
    emoji: "🌙",
    art: [
      group(
        { pivot: [56, 64], turn: wave(0, 8) },
        edged(rounded("M54 16C22 20 6 50 16 78C28 110 78 118 100 80C62 86 44 50 54 16Z", YELLOW)),
        disc(30, 42, 3.4, AMBER),
        disc(76, 94, 3, AMBER),
        group({ x: 43, y: 76, turn: 24 }, faceAt(0, 0, 0.8, { eyes: EYES.closed, mouth: MOUTHS.smile })),
      ),
      group(drift([70, 62], [100, 12], 0.3), zed(BLUE)),
      group(drift([70, 62], [100, 12], 0.7), group({ size: 1.4 }, zed(VIOLET))),
      twinkle(104, 54, 0.3),
    ],
  },
  {
    id: "cake",
    emoji: "🎂",
    art: [
      edged(oval(60, 105, 48, 6, "#CDBEFB")),
      group(
        { pivot: [60, 104], stretch: wave(1, 0.035, 2) },
        ...[42, 60, 78].flatMap((x, index) => [
          edged(line(`M${x} 50L${x} 34`, index === 1 ? GREEN : BLUE, 4.5)),
          group(
            { x, y: 29, turn: wave(0, 14, 3, index / 3), stretch: wave(1, 0.15, 5, index / 3) },
            edged(shape("M0 -13Q9 -1 0 0Q-9 -1 0 -13Z", ORANGE)),
          ),
        ]),
        edged(rounded("M26 56L94 56L94 99Q60 104 26 99Z", "#FFD9A3", 8)),
        edged(
          shape(
            "M20 62Q20 48 34 48L86 48Q100 48 100 62Q98 73 84 65Q76 74 68 65Q60 72 52 65Q44 74 36 65Q22 73 20 62Z",
            ROSE,
          ),
        ),
        line("M34 56L37 58M52 57L55 55M68 55L71 58M85 58L88 56", CREAM, 2.2),
        faceAt(60, 82, 0.9, { eyes: EYES.happy, mouth: MOUTHS.grin }),
      ),
    ],
  },
  {
    id: "cactus",
    emoji: "🤗",
    art: [
      group(
        { pivot: [60, 90], turn: wave(0, 5) },
        group({ pivot: [44, 68], turn: wave(-6, 16, 2) }, edged(line("M44 68Q18 70 19 48", "#2FA06C", 13))),
        group({ pivot: [76, 68], turn: wave(6, -16, 2) }, edged(line("M76 68Q102 70 101 48", "#2FA06C", 13))),
        edged(shape("M36 90L36 46C36 14 84 14 84 46L84 90Z", GREEN)),
        line("M46 35L48 38M62 30L62 34M44 72L47 75M60 74L60 78M76 72L73 75", "#C8F2D9", 2),
        group(
          { x: 74, y: 24, turn: (t) => 72 * t },
          edged(rounded(spikes(5, 7, 3), ROSE, 5)),
          disc(0, 0, 2.8, YELLOW),
        ),
        faceAt(60, 52, 0.8, { eyes: EYES.open, mouth: MOUTHS.grin }),
      ),
      edged(rounded("M39 90L81 90L76 110L44 110Z", CLAY)),
      edged(line("M36 88L84 88", "#EE9A69", 9)),
      group({ x: 60, y: 101, size: 0.5 }, heart(CREAM)),
    ],
  },
  {
    id: "ghost",
    emoji: "👻",
    art: [
      group(
        { x: wave(60, 6), y: wave(60, 4, 2), turn: wave(0, 8, 1, 0.25) },
        group({ pivot: [-26, 4], turn: wave(0, 18, 4) }, edged(line("M-26 4L-42 -6", "#CFC4F8", 11))),
        group({ pivot: [26, 4], turn: wave(0, 18, 4) }, edged(line("M26 4L42 -6", "#CFC4F8", 11))),
        edged(
          rounded(
            "M-31 38L-31 -10C-31 -54 31 -54 31 -10L31 38Q26 46 16 35Q8 48 0 36Q-8 48 -16 35Q-26 46 -31 38Z",
            "#E2DBFC",
          ),
        ),
        faceAt(0, -12, 1, {
          eyes: EYES.open,
          mouth: [group({ size: pulse(1.2, 1.8, 0.15, 0.5) }, ...MOUTHS.round)],
        }),
      ),
    ],
  },
  {
    id: "rocket",
    emoji: "🚀",
    art: [
      group(drift([44, 8], [6, 46], 0.5, 2), edged(line("M-5 5L5 -5", CLOUD, 3))),
      group(drift([114, 72], [74, 112], 0.35, 2), edged(line("M-6 6L6 -6", CLOUD, 3))),
      group(
        { x: wave(64, 2, 1), y: wave(56, 1, 7), turn: 45 },
        group(
          { y: 30, stretch: wave(1, 0.2, 6) },
          edged(shape("M-11 0Q-14 16 0 30Q14 16 11 0Z", ORANGE)),
          shape("M-6 0Q-7 9 0 18Q7 9 6 0Z", YELLOW),
        ),
        edged(rounded("M-18 4Q-34 16 -31 36L-14 26ZM18 4Q34 16 31 36L14 26Z", RED)),
        edged(rounded("M0 -54C28 -34 26 6 15 30L-15 30C-26 6 -28 -34 0 -54Z", "#DCE8F7", 3)),
        rounded("M0 -54Q12 -45 17 -32Q0 -37 -17 -32Q-12 -45 0 -54Z", RED, 3),
        disc(0, -8, 17, BLUE),
        disc(0, -8, 14, WHITE),
        group({ y: -8, turn: -45 }, faceAt(0, -2, 0.48, { eyes: EYES.squeezed, mouth: MOUTHS.grin })),
      ),
    ],
  },
  {
    id: "gift",
    emoji: "🎁",
    art: [
      group(
        {
          x: pulse(66, 92, 0.3, 0.95),
          y: pulse(74, 30, 0.3, 0.95),
          size: 1.7,
          turn: pulse(0, 16, 0.3, 0.95),
        },
        edged(heart()),
      ),
      group(
        { pivot: [60, 108], stretch: pulse(1, 0.9, 0.05, 0.35) },
        edged(rounded("M29 62L91 62L89 105L31 105Z", VIOLET, 8)),
        oval(60, 82, 28, 17, "#C9BAFC"),
        faceAt(60, 79, 0.85, { eyes: EYES.happy, mouth: MOUTHS.cat }),
        group(
          {
            pivot: [24, 58],
            y: pulse(0, 2, 0.2, 1),
            turn: pulse(0, -40, 0.2, 1),
            size: pulse(1, 0.9, 0.2, 1),
          },
          edged(line("M60 44C40 18 28 44 60 44C92 44 80 18 60 44", AMBER, 5.5)),
          edged(rounded("M24 49L96 49L96 57L24 57Z", "#A48BFA", 7)),
          line("M60 49L60 56", AMBER, 10),
        ),
      ),
      twinkle(108, 76, 0.2, ROSE),
    ],
  },
];
