import { createDebts } from "../../session/account/debts";
import { liveLocationApi } from "./liveLocationApi";
import type { LiveShare } from "./ownShares";

/** A server that has not heard of a stop goes on showing the share until its time is over. */
export const owedStops = createDebts("owedLiveStops", liveLocationApi.stop);

export const stopOnServer = (shares: readonly LiveShare[]) =>
  owedStops.owe(shares.map(({ sessionId }) => sessionId));

/** A device can join the very session whose stop is still owed, and that stop would then end the new share. */
export function shareOnServer(conversationId: string, periodMinutes: number, newSessionId: string) {
  return owedStops.reconsider(async (takeBack) => {
    const answer = await liveLocationApi.share(conversationId, periodMinutes, newSessionId);
    await takeBack(answer.sessionId);
    return answer;
  });
}
