import { createDebts } from "../../session/account/debts";
import { phoneApi } from "../api/phoneApi";

/** While the server has not heard that a ring is over, it goes on at the other side until its time is up. */
export const owedHangUps = createDebts("owedHangUps", (callId) => phoneApi.discardCall(callId));
