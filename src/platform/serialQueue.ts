export type SerialQueue = <T>(task: () => T | Promise<T>) => Promise<T>;

/**
 * Runs tasks one after another, in the order of their arrival; one that fails does not hold up the next.
 * A task must never await another task of its own queue: it would wait for itself.
 */
export function createSerialQueue(): SerialQueue {
  let tail: Promise<unknown> = Promise.resolve();
  return (task) => {
    const result = tail.then(task);
    tail = result.catch(() => undefined);
    return result;
  };
}
