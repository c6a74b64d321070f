import {
  about,
  IDENTITY,
  type Matrix,
  multiply,
  type Point,
  rotation,
  scaling,
  translation,
} from "../matrix";

/** One value that runs through its keyframes again and again. */
export interface MotionTrack {
  prop: "scale" | "scaleY" | "rotate" | "translateY" | "opacity";
  /** The point that a scaling or rotation leaves in place; the centre of the square when absent. */
  origin?: Point;
  /** Spread evenly over the period, the first at its start and the last at its end. */
  keyframes: readonly [number, number, ...number[]];
  durationMs: number;
  /** Shifts the phase. The track never stands still to wait for its turn. */
  delayMs?: number;
}

/** The tracks that move the nodes of each tag. An empty table is a still glyph. */
export type GlyphMotion = Readonly<Record<string, readonly MotionTrack[]>>;

export interface MotionFrame {
  matrix: Matrix;
  opacity: number;
}

export function sampleTrack({ keyframes, durationMs, delayMs = 0 }: MotionTrack, timeMs: number): number {
  const phase = ((((timeMs - delayMs) % durationMs) + durationMs) % durationMs) / durationMs;
  const position = phase * (keyframes.length - 1);
  const index = Math.floor(position);
  const from = keyframes[index] ?? keyframes[0];
  const to = keyframes[index + 1] ?? from;
  return from + (to - from) * (position - index);
}

/** The first track is the outermost transform. */
export function motionFrame(tracks: readonly MotionTrack[], timeMs: number): MotionFrame {
  let matrix = IDENTITY;
  let opacity = 1;
  for (const track of tracks) {
    const value = sampleTrack(track, timeMs);
    if (track.prop === "opacity") opacity *= value;
    else matrix = multiply(matrix, transformOf(track.prop, value, track.origin));
  }
  return { matrix, opacity };
}

function transformOf(
  prop: Exclude<MotionTrack["prop"], "opacity">,
  value: number,
  origin: Point = [50, 50],
): Matrix {
  switch (prop) {
    case "scale":
      return about(origin, scaling(value, value));
    case "scaleY":
      return about(origin, scaling(1, value));
    case "rotate":
      return about(origin, rotation(value));
    case "translateY":
      return translation(0, value);
  }
}
