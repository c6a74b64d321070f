/** By conversation: what was begun last, until it has ended. */
export type Lines = Map<string, Promise<void>>;

/** The works of one conversation run one after another. One that fails makes way for the next. */
export async function inLine(lines: Lines, conversationId: string, work: () => Promise<void>): Promise<void> {
  const ahead = lines.get(conversationId) ?? Promise.resolve();
  const done = ahead.then(work, work);
  lines.set(conversationId, done);
  try {
    await done;
  } finally {
    if (lines.get(conversationId) === done) lines.delete(conversationId);
  }
}
