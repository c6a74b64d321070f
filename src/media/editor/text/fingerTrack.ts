import { direction, distance, normalAngle, type Point, pointBetween } from "../document/geometry";
import type { Fingers } from "../stage/useTouch";
import type { GestureDelta } from "./objectGeometry";

/** Two fingers nearer to each other than this tell neither a size nor a direction. */
const MIN_SPREAD_POINTS = 1;

export interface FingerTrack {
  fingers: Fingers;
  /** The drag, the pinch and the turn of the whole touch so far. */
  delta: GestureDelta;
}

export const NO_TRACK: FingerTrack = { fingers: new Map(), delta: { dx: 0, dy: 0, scaleBy: 1, rotateBy: 0 } };

/** Only fingers that were down before and still are count, so nothing jumps when one lands or lifts. */
export function followFingers({ fingers: before, delta }: FingerTrack, fingers: Fingers): FingerTrack {
  const [first, second = first] = [...fingers].flatMap(([id, to]) => {
    const from = before.get(id);
    return from ? [{ from, to }] : [];
  });
  if (!first || !second) return { fingers, delta };

  const [from, to] = [pointBetween(first.from, second.from), pointBetween(first.to, second.to)];
  const [spreadBefore, spread] = [distance(first.from, second.from), distance(first.to, second.to)];
  const isPinch = Math.min(spreadBefore, spread) >= MIN_SPREAD_POINTS;
  const turn = isPinch ? normalAngle(direction(first.to, second.to) - direction(first.from, second.from)) : 0;
  return {
    fingers,
    delta: {
      dx: delta.dx + to.x - from.x,
      dy: delta.dy + to.y - from.y,
      scaleBy: delta.scaleBy * (isPinch ? spread / spreadBefore : 1),
      rotateBy: delta.rotateBy + turn,
    },
  };
}

/** Between the first two fingers; undefined while there is only one. */
export function focalPoint(fingers: Fingers): Point | undefined {
  const [first, second] = fingers.values();
  return first && second && pointBetween(first, second);
}
