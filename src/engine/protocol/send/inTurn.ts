import { isHubDisconnected } from "../../hub/hubErrors";
import type { Period } from "../period";
import { inLine } from "./line";

/**
 * One send at a time in a conversation. A send may need room keys or a second attempt first, and whatever
 * overtook it meanwhile would stand before it for good: a later message, or an edit that finds no target.
 *
 * A lost connection fails those that wait behind as well, so that each does not wait for it anew. Only work that may
 * do without one has its turn all the same.
 */
export function inTurn<Result>(
  { outbox: { latestSends } }: Period,
  conversationId: string,
  send: () => Promise<Result>,
  { offlineToo = false } = {},
): Promise<Result> {
  return inLine(latestSends, conversationId, async (failureAhead) => {
    if (isHubDisconnected(failureAhead) && !offlineToo) throw failureAhead;
    return send();
  });
}
