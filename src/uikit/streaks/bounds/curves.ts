/*
 * Turns curved path segments into points that lie on them, so that a box can be taken from the
 * points alone. Bézier curves are reached by repeated blending between their points, arcs by
 * finding the ellipse's centre and walking along the angle.
 */
import { mapPoint, type Point, rotation } from "../matrix";

/**
 * A box from samples can fall slightly short of the curve but not reach past it. Over a full
 * circle 48 steps are 7.5 degrees each, which misses an extreme by at most about 0.2% of the
 * radius.
 */
const CURVE_SAMPLES = 24;
const ARC_SAMPLES = 48;

export interface Arc {
  radii: Point;
  axisDegrees: number;
  large: boolean;
  sweep: boolean;
}

/** Evenly spaced, without the start and with the end. */
function sample(count: number, pointAt: (share: number) => Point): Point[] {
  return Array.from({ length: count }, (_, index) => pointAt((index + 1) / count));
}

function along(from: Point, to: Point, share: number): Point {
  return [from[0] + (to[0] - from[0]) * share, from[1] + (to[1] - from[1]) * share];
}

function onQuadratic(from: Point, control: Point, to: Point, share: number): Point {
  return along(along(from, control, share), along(control, to, share), share);
}

export function quadraticPoints(from: Point, control: Point, to: Point): Point[] {
  return sample(CURVE_SAMPLES, (share) => onQuadratic(from, control, to, share));
}

export function cubicPoints(from: Point, first: Point, second: Point, to: Point): Point[] {
  return sample(CURVE_SAMPLES, (share) =>
    along(onQuadratic(from, first, second, share), onQuadratic(first, second, to, share), share),
  );
}

/** By the endpoint-to-centre conversion of the SVG 1.1 implementation notes, F.6.5 and F.6.6. */
export function arcPoints(from: Point, { radii, axisDegrees, large, sweep }: Arc, to: Point): Point[] {
  // Half the way from end to start, turned into the ellipse's own axes. Seen from the middle
  // between the ends, the start is now (x, y) and the end (-x, -y).
  const [x, y] = mapPoint(rotation(-axisDegrees), [(from[0] - to[0]) / 2, (from[1] - to[1]) / 2]);
  // Must come before the divisions by the radii and by reach, which would be zero here.
  if (radii.includes(0) || (x === 0 && y === 0)) return [to];

  // Radii too short to span the two ends grow until they do; the centre then lies between the ends.
  const reach = (x / radii[0]) ** 2 + (y / radii[1]) ** 2;
  // For radii of 1 and ends 20 apart, reach is 100 and both radii grow to 10.
  const growth = Math.sqrt(Math.max(1, reach));
  const rx = Math.abs(radii[0]) * growth;
  const ry = Math.abs(radii[1]) * growth;
  // Two ellipses fit through both ends, and the flags choose the side of the centre. From (10, 0)
  // to (0, 10) with radius 10, small and sweeping, reach is 0.5 and the offset 1, which puts the
  // centre at (0, 0).
  const offset = (large === sweep ? -1 : 1) * Math.sqrt(Math.max(0, 1 / reach - 1));
  const cx = (offset * rx * y) / ry;
  const cy = (-offset * ry * x) / rx;

  const start = Math.atan2((y - cy) / ry, (x - cx) / rx);
  let extent = Math.atan2((-y - cy) / ry, (-x - cx) / rx) - start;
  // The difference of two atan2 results may run the wrong way round. In the example it is 90
  // degrees; without sweep it becomes -270, the large arc.
  if (sweep && extent < 0) extent += 2 * Math.PI;
  if (!sweep && extent > 0) extent -= 2 * Math.PI;

  const axis = rotation(axisDegrees);
  const [midX, midY] = along(from, to, 0.5);
  return sample(ARC_SAMPLES, (share) => {
    const angle = start + extent * share;
    // Undoes the first step: turn back to the path's axes, then move from the middle of the ends.
    const [dx, dy] = mapPoint(axis, [cx + rx * Math.cos(angle), cy + ry * Math.sin(angle)]);
    return [midX + dx, midY + dy];
  });
}
