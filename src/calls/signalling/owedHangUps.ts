import { withDeadline } from "../../foundation/async/withDeadline";
import { createDebts } from "../../session/account/debts";
import { DISCARD_HANGUP, phoneApi } from "../api/phoneApi";
import { GOODBYE_WAIT_MS } from "../state/closing";

/** While the server has not heard that a call is over, the other side rings on, or talks to nobody. */
export const owedHangUps = createDebts("owedHangUps", async (debt) => {
  const [callId = "", talkSec] = debt.split(" ");
  const told = phoneApi
    .discardCall(callId, DISCARD_HANGUP, talkSec ? Number(talkSec) : undefined)
    .then(() => true);
  // The end of the next call waits for this answer, which may have been lost.
  if (!(await withDeadline(told, GOODBYE_WAIT_MS, false))) throw new Error("The server has not answered");
});

export const debtOf = (callId: string, talkSec?: number) =>
  talkSec === undefined ? callId : `${callId} ${talkSec}`;
