/** Into 0 … 1. The NaN that "0 bytes of 0" gives counts as 0. */
export function clampFraction(value: number): number {
  return value > 0 ? Math.min(value, 1) : 0;
}
