import { yieldIfBusy } from "../../foundation/async/yieldIfBusy";
import { httpErrorCode } from "../../foundation/errors/errorBody";
import { chunks } from "../../foundation/lists";
import { currentStay } from "../../session/account/stay";
import { ApiErrorCode } from "../../wire/errors";
import { claimBundles, type encryptForDevicesLocked } from "./deviceEncryption";
import type { encryptInSession, planRoomKeys } from "./groupSending";
import type { Task } from "./task";
import type { DeviceCiphertext, E2ee } from "./types";

/** Enough to hide the latency of the calls, and few enough not to get in the way of others. */
const LISTS_AT_A_TIME = 10;

/** Other chats have their turn after so many encryptions, which take some milliseconds each. */
const DEVICES_AT_A_TIME = 5;

type OnChain<Step> = Step extends (task: Task, ...args: infer Args) => infer Result
  ? (...args: Args) => Result
  : never;

/** Each of these is one task of the engine's chain. */
interface Steps {
  planRoomKeys: OnChain<typeof planRoomKeys>;
  encryptForDevices: OnChain<typeof encryptForDevicesLocked>;
  encryptInSession: OnChain<typeof encryptInSession>;
}

/**
 * The first message to a large group takes hundreds of keys. As one task of the engine's chain it would hold up all
 * other chats for seconds, so the server is asked outside of it, and the keys are encrypted a few at a time.
 */
export function createGroupEncryption(
  { directory, api, env }: Omit<Task, "keyring">,
  steps: Steps,
): E2ee["encryptGroupMessage"] {
  /** A member who cannot get keys must not silence the group. */
  async function isReachable(userId: string, force: boolean): Promise<boolean> {
    try {
      await directory.devicesOf(userId, { force });
      return true;
    } catch (error) {
      const code = httpErrorCode(error);
      if (code !== ApiErrorCode.E2eePeerNotEnabled && code !== ApiErrorCode.ContactNotFound) throw error;
      console.warn(`[chat] участнику ${userId} room key не выдан — пропускаю`);
      return false;
    }
  }

  return async (conversationId, memberIds, plaintext, { refresh = [], reshare = [] } = {}) => {
    const inStay = currentStay().guard(steps);
    const reachable: string[] = [];
    for (const some of chunks([...new Set([...memberIds, ...refresh, env.myUserId()])], LISTS_AT_A_TIME)) {
      const answers = await Promise.all(some.map((userId) => isReachable(userId, refresh.includes(userId))));
      reachable.push(...some.filter((_, index) => answers[index]));
    }

    for (;;) {
      const plan = await inStay.planRoomKeys(conversationId, reachable, reshare);
      const bundles = await claimBundles(api, plan.strangers);
      const roomKeys: DeviceCiphertext[] = [];
      for (const some of chunks(plan.lacking, DEVICES_AT_A_TIME)) {
        await yieldIfBusy();
        roomKeys.push(...(await inStay.encryptForDevices(some, plan.envelope, bundles)));
      }
      const message = await inStay.encryptInSession(conversationId, plan, plaintext);
      if (message) return { ...message, roomKeys };
    }
  };
}
