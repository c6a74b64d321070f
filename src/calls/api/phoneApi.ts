import { onlyLatest } from "../../foundation/async/onlyLatest";
import { inputUser } from "../../session/account/inputUser";
import { type ApiTransport, apiTransport } from "../../session/transport/apiTransport";
import { mutation } from "../../session/transport/pts";
import { untilAnswered } from "../../session/transport/untilAnswered";
import type { DiscardReason, PhoneCall, PhoneCallAnswer } from "../../wire/phone";

export const DISCARD_HANGUP: DiscardReason = { type: "hangup" };

async function callIn(answer: Promise<{ data: PhoneCallAnswer }>): Promise<PhoneCall> {
  return (await mutation(answer)).phoneCall;
}

/** The type of an answer is not checked here: each caller knows which ones it can act on. */
export function createPhoneApi({ post, postUntilAnswered }: ApiTransport) {
  const begin = onlyLatest();
  return {
    /**
     * By its random id the server knows a call that it is asked for twice, so the callee's phone rings once. The repeat
     * would end a call that was accepted meanwhile. After a hang-up it is still made, to learn which call to end.
     */
    requestCall(userId: string, video: boolean, randomId: string) {
      const isLatest = begin();
      const call = { userId: inputUser(userId), randomId, video };
      return callIn(
        untilAnswered(async () => {
          if (!isLatest()) throw new Error("Another call was accepted meanwhile");
          return post("/api/phone.requestCall", call);
        }),
      );
    },
    receivedCall: (callId: string) => callIn(post("/api/phone.receivedCall", { callId })),
    /** The device that has accepted a call is let in again. */
    acceptCall(callId: string) {
      begin();
      return callIn(postUntilAnswered("/api/phone.acceptCall", { callId }));
    },
    discardCall: (callId: string, reason = DISCARD_HANGUP, durationSec?: number) =>
      callIn(post("/api/phone.discardCall", { callId, reason, duration: durationSec ?? null })),
  };
}

export const phoneApi = createPhoneApi(apiTransport);
