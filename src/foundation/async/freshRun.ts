import { createSerialQueue } from "../../platform/serialQueue";

/** A run that is under way may have looked too early, so all who call meanwhile share one that follows it. */
export function freshRun<T>(run: () => Promise<T>): () => Promise<T> {
  const inTurn = createSerialQueue();
  let next: Promise<T> | undefined;
  return () => {
    next ??= inTurn(() => {
      next = undefined;
      return run();
    });
    return next;
  };
}
