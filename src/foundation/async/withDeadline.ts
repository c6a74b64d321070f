import { setTimer } from "../../platform/clock";

/** Settles as the promise does, unless that takes longer than `ms`. The work itself is not stopped. */
export function withDeadline<T, Fallback>(
  promise: Promise<T>,
  ms: number,
  fallback: Fallback,
): Promise<T | Fallback> {
  return new Promise((resolve, reject) => {
    const cancel = setTimer(() => resolve(fallback), ms);
    promise.finally(cancel).then(resolve, reject);
  });
}
