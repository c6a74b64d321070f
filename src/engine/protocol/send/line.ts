/** By conversation: what was begun last, until it has ended. */
export type Lines = Map<string, Promise<unknown>>;

/** The works of one conversation run one after another. One that fails makes way for the next, which is told why. */
export async function inLine<Result>(
  lines: Lines,
  conversationId: string,
  work: (failureAhead?: unknown) => Promise<Result>,
): Promise<Result> {
  const ahead = lines.get(conversationId) ?? Promise.resolve();
  const done = ahead.then(() => work(), work);
  lines.set(conversationId, done);
  try {
    return await done;
  } finally {
    if (lines.get(conversationId) === done) lines.delete(conversationId);
  }
}
