import { chatDbHandle, isMessageSearchReady } from "../../src/chatdata/db/handle";
import { createChatWriter } from "../../src/chatdata/writer/chatWriter";
import { testPlatform } from "../../src/platform/testing";
import { setActiveAccount } from "../../src/session/account/accountScope";

const BATCH_SIZE = 50;

/** A batch of these outgrows SQLite's cache of 16 MB, so part of the open transaction reaches the file. */
const BALLAST = "x".repeat(360_000);

/**
 * Writes a batch into the conversation `id` and kills the app: with all its statements run but not committed,
 * or the moment that the commit is reported.
 */
export async function killWhileWriting(id: string, when: "before the commit" | "after the commit") {
  await setActiveAccount("anna");
  const db = await chatDbHandle();
  const batch = Array.from({ length: BATCH_SIZE }, (_, index) => ({
    conversationId: id,
    conversationType: "direct" as const,
    senderId: "peer",
    msgId: `${id}-${index}`,
    serverId: `${id}-${index}`,
    sentAt: index,
    body: "слово",
    unparsedPayload: when === "before the commit" ? BALLAST : undefined,
  }));

  await new Promise<void>((killed, failed) => {
    const kill = () => {
      testPlatform.kill();
      killed();
    };
    const doomed: typeof db = {
      ...db,
      inTransaction: (work) =>
        db.inTransaction(async (tx) => {
          const result = await work(tx);
          if (when === "before the commit") kill();
          return result;
        }),
    };
    createChatWriter({ db: async () => doomed })
      .appendIncoming(batch, { ingested: [`${id}-0`] })
      .then(kill, failed);
  });
}

/** Every trace that the batch of that conversation has left. */
export async function tracesOf(id: string) {
  const db = await chatDbHandle();
  return {
    messages: (await db.getRecentMessages(id, 99)).length,
    found: (await db.searchMessages({ match: "слово", conversationId: id, limit: 99 })).length,
    unread: (await db.getConversation(id))?.unreadCount ?? 0,
    ingested: await db.hasIngested(`${id}-0`),
    searchReady: isMessageSearchReady(),
  };
}
