/*
 * Makes up a repeatable vocabulary and a stream of messages from it, and writes them to an
 * account's encrypted file. The generator's state, the random sequence and the running time, is
 * shared by all messages of one sample. The messages that are made after the file is filled
 * therefore continue where the stored ones end.
 */
import { createChatDb } from "../../src/chatdata/db/chatDb";
import { getDbKey } from "../../src/chatdata/db/dbKey";
import { migrateChatSchema } from "../../src/chatdata/db/schema";
import { type IncomingMessage, incomingMessageOf } from "../../src/chatdata/writer/inputs";
import { openDatabase } from "../../src/platform/database";
import { uuid } from "../../src/platform/random";
import { dbNameFor } from "../../src/session/account/accountScope";
import { aDescriptor } from "../../tests/support/messages";
import { seededRandom } from "../../tests/support/seededRandom";

/**
 * An average: each message goes to a conversation picked at random.
 */
export const MESSAGES_PER_CONVERSATION = 200;

const VOCABULARY_SIZE = 30_000;
/**
 * 16 consonants by 6 vowels give 96 syllables, from which the words are built.
 */
const SYLLABLES = [..."бвгдзклмнпрстфхч"].flatMap((consonant) =>
  [..."аеиоуя"].map((vowel) => consonant + vowel),
);

export type SampleHistory = ReturnType<typeof sampleHistory>;

/**
 * As unkind as a real one: ids are random but for the server's, which begin with their time; the
 * conversations' messages lie interleaved in the file; and a word is as frequent as its rank is low.
 */
export function sampleHistory(conversationCount: number) {
  const random = seededRandom(1);
  const words = Array.from({ length: VOCABULARY_SIZE }, () =>
    random.list(3, 4, () => random.pick(SYLLABLES)).join(""),
  );
  // Ranks start at 1; one outside the vocabulary gives an empty word.
  const word = (rank: number) => words[rank - 1] ?? "";
  const conversationIds = Array.from({ length: conversationCount }, uuid);
  let sentAt = Date.UTC(2024, 0);

  function nextMessage(conversationId: string): IncomingMessage {
    const digest = () => (uuid() + uuid()).slice(0, 44);
    // Each message is a second later than the one before, whichever conversation it belongs to.
    // Its time fills the first 13 hexadecimal digits of the server's id, padded so that the order
    // of the text is the order of time.
    sentAt += 1000;
    // The exponent makes low ranks frequent: a draw of 0.5 gives rank 173 of 30,000, so about half
    // of the words come from the first 173.
    return {
      conversationId,
      conversationType: "direct",
      senderId: conversationId,
      msgId: uuid(),
      serverId: sentAt.toString(16).padStart(13, "0") + uuid().slice(13),
      sentAt,
      body: random.list(1, 12, () => word(Math.floor(VOCABULARY_SIZE ** random.next()))).join(" "),
      franking: {
        v: 2,
        key: digest(),
        commitment: digest(),
        tag: digest(),
        bodyDigest: digest(),
        attachment: "",
      },
      ...(random.chance(0.1) && {
        kind: "media",
        media: aDescriptor("photo", { blobId: uuid(), key: digest() }),
      }),
    };
  }

  return { conversationIds, word, nextMessage, pick: random.pick };
}

/** Fills the account's file directly, for speed; the app's first open builds the search index. */
export async function storeHistory(accountId: string, { conversationIds, nextMessage, pick }: SampleHistory) {
  // The name and the key are derived as for the app's own file, so that the app can open it
  // afterwards.
  const connection = await openDatabase({ name: dbNameFor(accountId), key: await getDbKey(accountId) });
  await migrateChatSchema(connection);
  // A negative size counts KiB, so this allows some 200 MB of cache for the insertion.
  await connection.execute("PRAGMA cache_size = -200000");
  // A single transaction spares a commit for every row.
  await connection.transaction(async (tx) => {
    const db = createChatDb(tx);
    for (const id of conversationIds) {
      await db.ensureConversation(
        { id, type: "direct", peerUserId: id, title: "Анна" },
        { lastMessageAt: 0 },
      );
      await db.applyProtocolColumns(id, { lastMessagePreview: nextMessage(id).body });
    }
    const count = conversationIds.length * MESSAGES_PER_CONVERSATION;
    const messages = Array.from({ length: count }, () => nextMessage(pick(conversationIds)));
    await db.insertMessagesWithIds(messages.map(incomingMessageOf));
  });
  await connection.close();
}
