/*
 * Builds the cat of a sticker as a flat list of shapes, in a coordinate system where the middle of
 * the face is x = 60. Tables hold ready-made variants of eyes, mouths, ears and cheeks; a pose
 * picks one from each by key, and they are placed between the fixed parts of body and face. The
 * tables are built once and shared by all cats, so whoever wants other paint must copy a shape, as
 * repainted does, and not change it in place.
 */
import { circle, ellipse, line, outlined, path, repainted, type Shape, WHITE } from "./svgShapes";

const FUR = { fill: "#F2A65A" };
const CREAM = { fill: "#FFF4E6" };
const PINK = { fill: "#F7B7B7" };
const STRIPES = "#C96F24";
const INK = "#3a2a22";
const NOSE = "#E57A86";
const IRIS = "#5B8C3A";

/**
 * The eye centres, 47 and 73, lie 13 to each side of the middle line at 60.
 */
const bothEyes = (eye: (x: number) => Shape[]) => [47, 73].flatMap(eye);

/**
 * The iris height alone varies: the angry eye passes 4.4 in place of 6.4 to narrow the iris, while
 * the pupil and the glint keep their size.
 */
function openEye(x: number, irisHeight = 6.4): Shape[] {
  return [
    ellipse(x, 70, 5.4, irisHeight, { fill: IRIS }),
    ellipse(x, 70, 2.2, 5.2, { fill: INK }),
    circle(x + 1.8, 67.4, 1.5, { fill: WHITE }),
  ];
}

const EYES = {
  wink: [path("M41 70Q47 66 53 70", line(INK, 3)), ...openEye(73)],
  happy: bothEyes((x) => [path(`M${x - 6} 71Q${x} 64.5 ${x + 6} 71`, line(INK, 2.8))]),
  closed: bothEyes((x) => [path(`M${x - 6} 69Q${x} 74.5 ${x + 6} 69`, line(INK, 2.8))]),
  wide: bothEyes((x) => [
    circle(x, 69, 7.4, outlined(WHITE, INK, 1.6)),
    circle(x, 70, 4.6, { fill: INK }),
    circle(x + 1.6, 68, 1.5, { fill: WHITE }),
  ]),
  angry: [path("M40 62L53 66M80 62L67 66", line(INK, 2.8)), ...bothEyes((x) => openEye(x, 4.4))],
};

const MOUTHS = {
  w: [path("M53 85Q56.5 89 60 85Q63.5 89 67 85", line(INK, 2.2))],
  smirk: [path("M54 85Q57 88 60 85Q64 87 68 83", line(INK, 2.2))],
  grin: [path("M51 84Q60 96 69 84Z", outlined("#B3474F", INK, 1.8)), ellipse(60, 91, 4, 2.4, { fill: NOSE })],
  pout: [path("M54 89Q60 84 66 89", line(INK, 2.4))],
  sad: [path("M53 90Q60 84.5 67 90", line(INK, 2.4))],
  kiss: [path("M58 83Q64 85 59 87Q64 89 58 91", { ...line(INK, 2.4), fill: NOSE })],
  o: [ellipse(60, 89, 5, 6.4, outlined("#8A3A3A", INK, 1.6))],
  laugh: [
    path("M48 83Q60 103 72 83Z", outlined("#9C3D3D", INK, 2)),
    ellipse(60, 95, 6, 3, { fill: NOSE }),
    path("M53 84L54 88L56 84ZM64 84L66 88L67 84Z", { fill: WHITE }),
  ],
};

/**
 * The head is drawn after the ears and hides what reaches into it, so only their outer parts need
 * an exact outline.
 */
const EARS = {
  upright: [
    path("M32 56L30 28L52 44ZM88 56L90 28L68 44Z", FUR),
    path("M35 52L34 34L48 45ZM85 52L86 34L72 45Z", PINK),
  ],
  flat: [path("M30 58L22 46L44 50ZM90 58L98 46L76 50Z", FUR)],
};

const CHEEKS = {
  blushing: [38, 82].map((x) => ellipse(x, 82, 5, 3.2, { ...PINK, opacity: 0.8 })),
  puffed: [40, 80].map((x) => ellipse(x, 85, 9, 7, { ...PINK, opacity: 0.75 })),
};

export const TEAR = path("M43 73Q40 81 43 84Q46 81 43 73Z", outlined("#8FD0F7", "#4BA3D9", 1));

export function paw(x: number, y: number, degrees: number): Shape[] {
  const shapes = [
    ellipse(x, y, 10, 10.5, FUR),
    ellipse(x, y + 2, 4, 3.2, PINK),
    circle(x - 5, y - 4, 1.8, PINK),
    circle(x, y - 6, 1.8, PINK),
    circle(x + 5, y - 4, 1.8, PINK),
  ];
  // All five shapes turn about the paw's centre and not their own, so the pads keep their places
  // on the paw.
  return shapes.map((shape) => repainted(shape, { transform: `rotate(${degrees} ${x} ${y})` }));
}

/** A paw with two fingers spread in a V. */
export function raisedPaw(x: number, y: number): Shape[] {
  // A finger reaches from y - 27 to y - 6, and the paw, whose top is at y - 10.5, is drawn later
  // and hides the lower end. Both fingers turn about the paw's centre, 12 degrees to either side,
  // which opens the V.
  const finger = (left: number, degrees: number): Shape => ({
    tag: "rect",
    attributes: {
      x: left,
      y: y - 27,
      width: 6.4,
      height: 21,
      rx: 3.2,
      ...FUR,
      transform: `rotate(${degrees} ${x} ${y})`,
    },
  });
  return [finger(x - 7, -12), finger(x + 1, 12), ...paw(x, y, 0)];
}

export interface CatPose {
  eyes: keyof typeof EYES;
  mouth: keyof typeof MOUTHS;
  ears?: keyof typeof EARS;
  cheeks?: keyof typeof CHEEKS;
  extras?: Shape[];
}

/** From the bottom layer to the top one. */
export function cat({ eyes, mouth, ears = "upright", cheeks = "blushing", extras = [] }: CatPose): Shape[] {
  return [
    path("M30 138Q30 108 60 106Q90 108 90 138Z", FUR),
    path("M48 138Q50 116 60 114Q70 116 72 138Z", CREAM),
    ...EARS[ears],
    ellipse(60, 74, 34, 31, FUR),
    path("M60 44L60 54M52 46L54 55M68 46L66 55", line(STRIPES, 2.6)),
    path("M27 74L36 73M27 80L35 78M93 74L84 73M93 80L85 78", line(STRIPES, 2.2)),
    ellipse(60, 86, 16, 11, CREAM),
    ...CHEEKS[cheeks],
    ...EYES[eyes],
    path("M56.5 78L63.5 78L60 82Z", { fill: NOSE }),
    path("M44 86L22 83M44 89L23 91M76 86L98 83M76 89L97 91", { ...line(WHITE, 1.4), opacity: 0.9 }),
    ...MOUTHS[mouth],
    ...extras,
  ];
}
