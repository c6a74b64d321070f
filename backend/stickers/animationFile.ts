// Writes a drawing in the Lottie format, whose members have names of one or two letters.

import { type Art, CANVAS_SIDE, type Group, type Shape, type Track } from "./art/drawing";

const FRAMES_A_SECOND = 30;
const LOOP_FRAMES = 60;
/** A motion is sampled this often, and the player draws straight lines in between. */
const FRAMES_A_KEY = 2;
const EDGE_WIDTH = 7;
const ROUND = 2;

type Point = [x: number, y: number];

const fixed = <T>(k: T) => ({ a: 0, k });
const valueAt = (track: Track, t: number) => (typeof track === "number" ? track : track(t));

function property(valuesAt: (t: number) => number[]) {
  const keys = Array.from({ length: LOOP_FRAMES / FRAMES_A_KEY + 1 }, (_, index) => ({
    t: index * FRAMES_A_KEY,
    s: valuesAt((index * FRAMES_A_KEY) / LOOP_FRAMES).map((value) => Number(value.toFixed(2))),
    o: { x: 0, y: 0 },
    i: { x: 1, y: 1 },
  }));
  if (new Set(keys.map(({ s }) => s.join())).size > 1) return { a: 1, k: keys };
  const values = valuesAt(0);
  return fixed(values.length === 1 ? values[0] : values);
}

function transformOf({ x = 0, y = 0, turn = 0, size = 1, stretch = 1, pivot = [0, 0] }: Partial<Group>) {
  return {
    a: fixed(pivot),
    p: property((t) => [pivot[0] + valueAt(x, t), pivot[1] + valueAt(y, t)]),
    s: property((t) => [100 * valueAt(size, t), 100 * valueAt(size, t) * valueAt(stretch, t)]),
    r: property((t) => [valueAt(turn, t)]),
    o: fixed(100),
  };
}

const towards = (from: Point, to: Point, share: number): Point => [
  (to[0] - from[0]) * share,
  (to[1] - from[1]) * share,
];

/** The format wants each corner with its two handles, which are measured from that corner. */
function contourOf(subpath: string) {
  const contour = { c: subpath.includes("Z"), v: [] as Point[], i: [] as Point[], o: [] as Point[] };
  for (const [command] of subpath.matchAll(/[MLQC][^MLQCZ]+/g)) {
    const points = [...command.matchAll(/(-?[\d.]+) (-?[\d.]+)/g)].map(
      ([, x, y]): Point => [Number(x), Number(y)],
    );
    const to = points.pop();
    if (!to) throw new Error(`there is no point in "${command}"`);
    const from = contour.v.at(-1);
    const [first, second = first] = points;
    // The one control point of a quadratic curve stands for two that lie two thirds of the way to it.
    const share = points.length === 1 ? 2 / 3 : 1;
    if (from && first) contour.o[contour.o.length - 1] = towards(from, first, share);
    contour.v.push(to);
    contour.i.push(second ? towards(to, second, share) : [0, 0]);
    contour.o.push([0, 0]);
  }
  return { ty: "sh", ks: fixed(contour) };
}

function geometryOf(shape: Shape): object[] {
  if ("path" in shape) return shape.path.split(/(?=M)/).map(contourOf);
  const [x, y, rx, ry] = shape.ellipse;
  return [{ ty: "el", p: fixed([x, y]), s: fixed([2 * rx, 2 * ry]) }];
}

function paintOf({ fill, stroke, width }: Shape): object[] {
  const channels = (color: string) =>
    [1, 3, 5].map((at) => Number.parseInt(color.slice(at, at + 2), 16) / 255);
  const colored = (color: string) => ({ c: fixed([...channels(color), 1]), o: fixed(100) });
  return [
    ...(stroke ? [{ ty: "st", ...colored(stroke), w: fixed(width), lc: ROUND, lj: ROUND }] : []),
    ...(fill ? [{ ty: "fl", ...colored(fill) }] : []),
  ];
}

/** The format lists what lies on top first. */
function itemsOf(art: Art[]): object[] {
  return art.toReversed().map((part) => {
    const isGroup = "children" in part;
    const content = isGroup ? itemsOf(part.children) : [...geometryOf(part), ...paintOf(part)];
    return { ty: "gr", it: [...content, { ty: "tr", ...transformOf(isGroup ? part : {}) }] };
  });
}

/** The silhouette once more, white and a little larger. */
function edgeOf(art: Art[]): Art[] {
  return art.flatMap((part): Art[] => {
    if (!("children" in part)) {
      return part.edged
        ? [
            {
              ...part,
              fill: part.fill && "#FFFFFF",
              stroke: "#FFFFFF",
              width: (part.width ?? 0) + EDGE_WIDTH,
            },
          ]
        : [];
    }
    const children = edgeOf(part.children);
    return children.length > 0 ? [{ ...part, children }] : [];
  });
}

export function animationFile(art: Art[]): string {
  const frames = { ip: 0, op: LOOP_FRAMES };
  const layer = { ty: 4, ...frames, st: 0, ks: transformOf({}), shapes: itemsOf([...edgeOf(art), ...art]) };
  return JSON.stringify({
    v: "5.7.0",
    fr: FRAMES_A_SECOND,
    ...frames,
    w: CANVAS_SIDE,
    h: CANVAS_SIDE,
    layers: [layer],
  });
}
