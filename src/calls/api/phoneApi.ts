import { inputUser } from "../../session/account/inputUser";
import { type ApiTransport, apiTransport } from "../../session/transport/apiTransport";
import { mutation } from "../../session/transport/pts";
import type { DiscardReason, PhoneCall, PhoneCallAnswer } from "../../wire/phone";

export const DISCARD_HANGUP: DiscardReason = { type: "hangup" };

async function callIn(answer: Promise<{ data: PhoneCallAnswer }>): Promise<PhoneCall> {
  return (await mutation(answer)).phoneCall;
}

/** The type of an answer is not checked here: each caller knows which ones it can act on. */
export function createPhoneApi({ post, postUntilAnswered }: ApiTransport) {
  return {
    /** By its random id the server knows a call that it is asked for twice, so the callee's phone rings once. */
    requestCall(userId: string, video: boolean, randomId: string) {
      const call = { userId: inputUser(userId), randomId, video };
      return callIn(postUntilAnswered("/api/phone.requestCall", call));
    },
    receivedCall: (callId: string) => callIn(post("/api/phone.receivedCall", { callId })),
    /** The device that has accepted a call is let in again. */
    acceptCall: (callId: string) => callIn(postUntilAnswered("/api/phone.acceptCall", { callId })),
    discardCall: (callId: string, reason = DISCARD_HANGUP, durationSec?: number) =>
      callIn(post("/api/phone.discardCall", { callId, reason, duration: durationSec ?? null })),
  };
}

export const phoneApi = createPhoneApi(apiTransport);
