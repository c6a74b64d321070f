import { isHubDisconnected } from "../../hub/hubErrors";
import type { Period } from "../period";

/**
 * One send at a time in a conversation. A send may need room keys or a second attempt first, and whatever
 * overtook it meanwhile would stand before it for good: a later message, or an edit that finds no target.
 *
 * A lost connection fails those that wait behind as well, so that each does not wait for it anew. Only work that may
 * do without one has its turn all the same.
 */
export async function inTurn<Result>(
  { outbox: { latestSends } }: Period,
  conversationId: string,
  send: () => Promise<Result>,
  { offlineToo = false } = {},
): Promise<Result> {
  const ahead = latestSends.get(conversationId) ?? Promise.resolve();
  const sent = ahead.then(send, (error) => {
    if (isHubDisconnected(error) && !offlineToo) throw error;
    return send();
  });
  latestSends.set(conversationId, sent);
  try {
    return await sent;
  } finally {
    if (latestSends.get(conversationId) === sent) latestSends.delete(conversationId);
  }
}
