/*
 * Reads the data of an SVG path and returns points on it, with curves and arcs broken into
 * samples. The text is split into letters and numbers, and each turn of the loop reads one
 * segment, taking as many numbers as its command needs. A pen carries the current position, the
 * start of the subpath and the last control point from one segment to the next.
 */
import type { Point } from "../matrix";
import { arcPoints, cubicPoints, quadraticPoints } from "./curves";

/**
 * Numbers may touch: a minus or a second dot starts a new one, so ".5.5" is 0.5 twice. The number
 * alternative comes first, which keeps the e of "1e1" from being read as a command.
 */
const TOKEN = /-?(?:\d+\.?\d*|\.\d+)(?:e-?\d+)?|[a-zA-Z]/g;

interface Pen {
  at: Point;
  subpathStart: Point;
  /** The last control point, if the last segment was a curve. */
  control?: Point;
}

interface Segment {
  points: Point[];
  end: Point;
  control?: Point;
}

/** Points along a path, close enough together to measure it by. */
export function pathPoints(d: string): Point[] {
  const tokens: string[] = d.match(TOKEN) ?? [];
  const points: Point[] = [];
  let pen: Pen = { at: [0, 0], subpathStart: [0, 0] };
  let command = "";

  // There is no step here because the body moves next on: past a letter, and past each number that
  // readSegment asks for.
  for (let next = 0; next < tokens.length; ) {
    if (/^[a-z]$/i.test(tokens[next] ?? "")) command = tokens[next++] ?? "";
    const segment = readSegment(command, pen, () => Number(tokens[next++]));
    points.push(...segment.points);
    const isMove = command.toUpperCase() === "M";
    // The new pen is built only after the segment was read from the old one. Segments without a
    // control point clear it.
    pen = {
      at: segment.end,
      subpathStart: isMove ? segment.end : pen.subpathStart,
      control: segment.control,
    };
    command = repetitionOf(command);
  }
  return points;
}

/** What numbers without a letter of their own mean after a command. After a close they mean nothing. */
function repetitionOf(command: string): string {
  return { M: "L", m: "l", Z: "", z: "" }[command] ?? command;
}

function readSegment(command: string, { at, subpathStart, control }: Pen, number: () => number): Segment {
  // A lower-case command counts from the current point, an upper-case one from the origin.
  const [originX, originY] = command === command.toLowerCase() ? at : [0, 0];
  // Each call consumes two tokens, so the order in which points and arc fields are evaluated below
  // must match the order in the path.
  const point = (): Point => [originX + number(), originY + number()];
  // With the pen at (10, 0) and the last control point at (5, 10), the reflection is (15, -10).
  // Without a previous curve it is the pen's own position.
  const reflected: Point = control ? [2 * at[0] - control[0], 2 * at[1] - control[1]] : at;

  const line = (end: Point): Segment => ({ points: [end], end });
  const quadratic = (middle: Point, end: Point): Segment => ({
    points: quadraticPoints(at, middle, end),
    end,
    control: middle,
  });
  const cubic = (first: Point, second: Point, end: Point): Segment => ({
    points: cubicPoints(at, first, second, end),
    end,
    control: second,
  });

  switch (command.toUpperCase()) {
    case "M":
    case "L":
      // A move yields its point as well, so a path of a lone move still has a place to measure.
      return line(point());
    case "H":
      return line([originX + number(), at[1]]);
    case "V":
      return line([at[0], originY + number()]);
    case "Q":
      return quadratic(point(), point());
    case "T":
      return quadratic(reflected, point());
    case "C":
      return cubic(point(), point(), point());
    case "S":
      return cubic(reflected, point(), point());
    case "A": {
      const radii: Point = [number(), number()];
      const arc = { radii, axisDegrees: number(), large: number() !== 0, sweep: number() !== 0 };
      const end = point();
      return { points: arcPoints(at, arc, end), end };
    }
    case "Z":
      // The start of the subpath was already added by its move. Only the pen returns there, which
      // matters for a relative command that follows.
      return { points: [], end: subpathStart };
    default:
      throw new Error(`glyphBounds: команда пути ${command} не поддержана`);
  }
}
