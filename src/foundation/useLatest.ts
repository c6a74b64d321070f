import { useLayoutEffect, useRef } from "react";

/**
 * Holds the value of the last render, for a gesture, a timer or a memoised row that is created once and
 * outlives that render.
 */
export function useLatest<T>(value: T): { readonly current: T } {
  const latest = useRef(value);
  useLayoutEffect(() => {
    latest.current = value;
  });
  return latest;
}
