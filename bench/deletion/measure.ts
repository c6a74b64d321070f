import { useChatStore } from "../../src/chatdata/chatData";
import { createChatDb } from "../../src/chatdata/db/chatDb";
import { getDbKey } from "../../src/chatdata/db/dbKey";
import { chatDbHandle, closeDb } from "../../src/chatdata/db/handle";
import { incomingMessageOf } from "../../src/chatdata/writer/inputs";
import { openDatabase } from "../../src/platform/database";
import { dbNameFor } from "../../src/session/account/accountScope";
import { myUserId } from "../../src/session/account/myUserId";
import { sampleHistory } from "../history/sampleHistory";

export { isErasing } from "../../tests/support/interruptedDeletion";

/** Every tenth message has a reaction, and is followed in the file by one of another chat. */
export async function fillChat(chat: string, count: number): Promise<void> {
  const { conversationIds, nextMessage, pick } = sampleHistory(20);
  const isTenth = (index: number) => index % 10 === 0;
  const messages = Array.from({ length: count }, (_, index) =>
    isTenth(index) ? [nextMessage(chat), nextMessage(pick(conversationIds))] : [nextMessage(chat)],
  );
  const reactions = messages
    .flatMap((batch, index) => (isTenth(index) ? batch.slice(0, 1) : []))
    .map(({ senderId, msgId, sentAt }) => ({
      conversationId: chat,
      targetSenderId: senderId,
      targetMsgId: msgId,
      reactorId: myUserId(),
      emoji: ["👍"],
      reactedAt: sentAt,
    }));

  const file = { name: dbNameFor(myUserId()), key: await getDbKey(myUserId()) };
  const [connection] = await Promise.all([openDatabase(file), closeDb()]);
  await connection.execute("PRAGMA cache_size = -400000");
  await createChatDb(connection).inTransaction(async (db) => {
    await db.insertMessagesWithIds(messages.flat().map(incomingMessageOf));
    await Promise.all(reactions.map((reaction) => db.upsertReaction(reaction)));
  });
  await connection.close();
  await chatDbHandle();
}

/**
 * Removes the chat as the server's news of it does, which is the slower way: it first looks for messages that came
 * later. For each of those that reaches the store, notes the time since the server took it. Both share one clock.
 */
export function removeChat(chat: string) {
  const startedAt = performance.now();
  const removedAt = Date.now();
  const waits: number[] = [];
  const seen = new Set<string>();
  useChatStore.subscribe(({ messages }) => {
    for (const { msgId, sentAt } of messages[chat] ?? []) {
      if (sentAt <= removedAt || seen.has(msgId)) continue;
      seen.add(msgId);
      waits.push(Date.now() - sentAt);
    }
  });
  const gone = useChatStore.getState().removeConversation(chat, removedAt);
  return { waits, goneMs: gone.then(() => performance.now() - startedAt) };
}
