import { useEffect } from "react";

/** Frees a memoised drawing's pixels when another takes its place, and when its owner goes away. */
export function useReleased<Held extends { release(): void } | null>(held: Held): Held {
  useEffect(() => () => held?.release(), [held]);
  return held;
}
