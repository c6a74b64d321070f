import type { HealReport } from "../../../chatdata/db/queries/healRequests";
import type { UndecryptableMatch } from "../../../chatdata/db/queries/undecryptable";
import { afterStage, directHealId, groupHealId, HEAL_BATCH_MS, OWNER_STAGE } from "./healRules";
import { createHealStats, type HealDeps } from "./healStats";
import { createHealPasses } from "./passes";

// What is missing is noted on the incoming chain, which must not wait for the requests that go out meanwhile.

export type SelfHeal = ReturnType<typeof createSelfHeal>;

interface MissingGroupKey {
  conversationId: string;
  ownerId: string;
  senderKey: string;
  sessionId: string;
  fromIndex: number;
}

/**
 * Asks other devices for what this one could not open: the key of a group session, or direct messages once
 * more. Requests are kept in the database, so they can be noted while stopped and outlive a restart.
 */
export function createSelfHeal(deps: HealDeps) {
  const { db, now } = deps;
  const passes = createHealPasses(deps);
  const { tick } = passes;

  async function upsert(report: Omit<HealReport, "now" | "firstAt">) {
    const time = now();
    return db.upsertHealRequest({ ...report, now: time, firstAt: time + HEAL_BATCH_MS });
  }

  async function isRequested(id: string): Promise<boolean> {
    return (await db.getHealRequest(id)) !== null;
  }

  return {
    ...passes,
    ...createHealStats(deps),

    async noteMissingDirect({ conversationId, senderId }: { conversationId: string; senderId: string }) {
      const id = directHealId(conversationId, senderId);
      if ((await upsert({ id, kind: "direct", conversationId, ownerId: senderId })) === "created") {
        console.log(`[heal] запрос повтора личных сообщений от ${senderId} (${conversationId})`);
      }
      void tick("missing");
    },

    async noteMissingGroupKey(missing: MissingGroupKey) {
      const { conversationId, senderKey, sessionId, fromIndex } = missing;
      const id = groupHealId(conversationId, senderKey, sessionId);
      const outcome = await upsert({ ...missing, id, kind: "group" });
      if (outcome !== "unchanged") {
        console.log(
          `[heal] запрос ключа сессии ${sessionId} с индекса ${fromIndex} (${conversationId}, ${outcome})`,
        );
      }
      void tick("missing");
    },

    /** Makes that sender's waiting requests due now. */
    async nudgeOwner(conversationId: string, senderId: string) {
      if (!passes.mayWait()) return;
      if ((await db.nudgeHealRequests(conversationId, senderId, now())) > 0) await tick("owner-online");
    },

    /**
     * One answer brings a limited number of messages. The rest need not wait as long as for a sender who does not
     * answer at all.
     */
    async askForRest({ conversationId, senderId }: { conversationId: string; senderId: string }) {
      const { stage, round, nextAt } = afterStage({ stage: OWNER_STAGE, round: 0 }, 1, now());
      await db.updateHealSchedule(directHealId(conversationId, senderId), stage, round, nextAt);
      void tick("missing");
    },

    /** Closes the request when none of its messages waits any more. */
    async resolveIfDone({ conversationId, match }: { conversationId: string; match: UndecryptableMatch }) {
      const id =
        "senderId" in match
          ? directHealId(conversationId, match.senderId)
          : groupHealId(conversationId, match.senderKey, match.sessionId);
      if ((await db.countUndecryptableFor(conversationId, match)) > 0 || !(await isRequested(id))) return;
      await db.deleteHealRequest(id);
      console.log(`[heal] ${id} — всё расшифровано, запрос закрыт`);
    },

    /** Also true of a request that was given up. */
    isGroupKeyRequested: (conversationId: string, senderKey: string, sessionId: string) =>
      isRequested(groupHealId(conversationId, senderKey, sessionId)),

    async requestAgain(id: string) {
      await db.resetHealRequest(id, now());
      console.log(`[heal] ${id} — запрошено снова вручную`);
      await tick("manual");
    },
  };
}
