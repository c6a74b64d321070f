import { useLayoutEffect, useRef } from "react";

/** The value of the last render, for what is made once and outlives it: a gesture, a timer, a memoised row. */
export function useLatest<T>(value: T): { readonly current: T } {
  const latest = useRef(value);
  useLayoutEffect(() => {
    latest.current = value;
  });
  return latest;
}
