/** For work whose caller can do nothing about a failure, such as a write: the writer has logged it already. */
export function quietly<T>(work: Promise<T>): Promise<T | undefined> {
  return work.catch(() => undefined);
}
