import { isHubDisconnected } from "../../hub/hubErrors";
import type { Period } from "../period";

/**
 * One send at a time in a conversation. A send may need room keys or a second attempt first, and whatever
 * overtook it meanwhile would stand before it for good: a later message, or an edit that finds no target.
 *
 * A lost connection fails those that wait behind as well, so that each does not wait for it anew.
 */
export async function inTurn<Result>(
  { outbox: { latestSends } }: Period,
  conversationId: string,
  send: () => Promise<Result>,
): Promise<Result> {
  const ahead = latestSends.get(conversationId) ?? Promise.resolve();
  const sent = ahead.then(send, (error) => (isHubDisconnected(error) ? Promise.reject(error) : send()));
  latestSends.set(conversationId, sent);
  try {
    return await sent;
  } finally {
    if (latestSends.get(conversationId) === sent) latestSends.delete(conversationId);
  }
}
