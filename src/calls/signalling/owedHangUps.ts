import { createDebts } from "../../session/account/debts";
import { DISCARD_HANGUP, phoneApi } from "../api/phoneApi";

/** While the server has not heard that a call is over, the other side rings on, or talks to nobody. */
export const owedHangUps = createDebts("owedHangUps", (debt) => {
  const [callId = "", talkSec] = debt.split(" ");
  return phoneApi.discardCall(callId, DISCARD_HANGUP, talkSec ? Number(talkSec) : undefined);
});

export const debtOf = (callId: string, talkSec?: number) =>
  talkSec === undefined ? callId : `${callId} ${talkSec}`;
