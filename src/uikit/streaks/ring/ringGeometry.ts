import { radians } from "../matrix";
import { remembered } from "../remembered";

// Angles are degrees, clockwise from the top of a ring in the middle of a square of 100 × 100.

export const RING_RADIUS = 40;
export const RING_STRIKE = "M24 76L76 24";
export const GLINT_DEGREES = 24;

const CIRCUMFERENCE = 2 * Math.PI * RING_RADIUS;
const DAYS_OF_LAST_STAGE = 365;
/** Shorter segments would run into each other, so the ring becomes one arc. */
const MIN_SEGMENT_LENGTH = 4.5;
const GAP_SHARE = 0.28;
const MAX_GAP_LENGTH = 3.5;
/** The one arc grows in steps, which also keeps the number of remembered rings small. */
const ARC_STEPS = 120;
const TICK_COUNT = 30;

const FULL_CIRCLE = "M50 10A40 40 0 1 1 50 90A40 40 0 1 1 50 10";

/** A path that the ring does not have is empty. */
export interface RingGeometry {
  /** The days reached. */
  closed: string;
  /** The days still to go. */
  open: string;
  /** The marks that cut the one arc into pieces. */
  ticks: string;
  /** One arc, and not a segment for each day. */
  solid: boolean;
  glint: string;
  /** The angle that the days reached cover. */
  spanDeg: number;
}

const geometries = new Map<string, RingGeometry>();

/** The ring of a streak of `length` days whose next stage begins at `next`. After the last stage it is full. */
export function ringGeometry(length: number, next: number | null): RingGeometry {
  const total = next ?? DAYS_OF_LAST_STAGE;
  const reached = next === null ? total : Math.min(Math.max(length, 0), total);
  if (CIRCUMFERENCE / total >= MIN_SEGMENT_LENGTH) {
    return remembered(geometries, `${total}:${reached}`, () => segmented(reached, total));
  }
  const steps = reached === 0 ? 0 : Math.max(1, Math.round((reached / total) * ARC_STEPS));
  return remembered(geometries, `${total}:s${steps}`, () => continuous(steps));
}

function segmented(reached: number, total: number): RingGeometry {
  const day = 360 / total;
  const halfGap = Math.min(GAP_SHARE * day, (MAX_GAP_LENGTH / CIRCUMFERENCE) * 360) / 2;
  const days = Array.from({ length: total }, (_, index) =>
    arc(index * day + halfGap, (index + 1) * day - halfGap),
  );
  const spanDeg = reached * day;
  return {
    closed: days.slice(0, reached).join(""),
    open: days.slice(reached).join(""),
    ticks: "",
    solid: false,
    glint: glintWithin(spanDeg),
    spanDeg,
  };
}

function continuous(steps: number): RingGeometry {
  const spanDeg = (steps * 360) / ARC_STEPS;
  const isFull = steps === ARC_STEPS;
  return {
    closed: isFull ? FULL_CIRCLE : arc(0, spanDeg),
    open: isFull ? "" : FULL_CIRCLE,
    ticks: Array.from({ length: TICK_COUNT }, (_, index) => tick((index * 360) / TICK_COUNT)).join(""),
    solid: true,
    glint: glintWithin(spanDeg),
    spanDeg,
  };
}

function glintWithin(spanDeg: number): string {
  return arc(0, Math.min(GLINT_DEGREES, spanDeg));
}

function tick(angle: number): string {
  return `M${onRing(angle, 38.6)}L${onRing(angle, 41.4)}`;
}

function arc(from: number, to: number): string {
  if (to <= from) return "";
  return `M${onRing(from)}A${RING_RADIUS} ${RING_RADIUS} 0 ${to - from > 180 ? 1 : 0} 1 ${onRing(to)}`;
}

function onRing(angle: number, radius = RING_RADIUS): string {
  const x = 50 + radius * Math.sin(radians(angle));
  const y = 50 - radius * Math.cos(radians(angle));
  return `${x.toFixed(2)} ${y.toFixed(2)}`;
}
