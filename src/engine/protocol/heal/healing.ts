import type { MegolmIndexRecord } from "../../../chatdata/model/bookkeeping";
import type { Lines } from "../send/line";
import type { HealDeps } from "./healStats";
import { createSelfHeal } from "./selfHeal";

export type Healing = ReturnType<typeof createHealing>;

/** The requests of this device, and what it keeps in memory to answer those of others. */
export function createHealing(deps: HealDeps) {
  return {
    ...createSelfHeal(deps),
    /** What others have asked for, by who asks. */
    answers: new Map() as Lines,
    /** By conversation and device address. */
    lastResendAnswerAt: new Map<string, number>(),
    /** How many group keys each sender has sent, by sender and day. */
    receivedKeys: new Map<string, number>(),
    /** The keys that were tried on the waiting messages of a group session, by who sent them and session. */
    triedKeys: new Map<string, Set<string>>(),
    /** The indexes of group messages that have been decrypted wait here, and are stored with the batch. */
    seenIndexes: [] as MegolmIndexRecord[],
  };
}
