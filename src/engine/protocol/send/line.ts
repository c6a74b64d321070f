/** By conversation or by user: what was begun last, until it has ended. */
export type Lines = Map<string, Promise<unknown>>;

/** The works under one id run one after another. One that fails makes way for the next, which is told why. */
export async function inLine<Result>(
  lines: Lines,
  id: string,
  work: (failureAhead?: unknown) => Promise<Result>,
): Promise<Result> {
  const ahead = lines.get(id) ?? Promise.resolve();
  const done = ahead.then(() => work(), work);
  lines.set(id, done);
  try {
    return await done;
  } finally {
    if (lines.get(id) === done) lines.delete(id);
  }
}
