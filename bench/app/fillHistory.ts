/*
 * Fills the database of the signed-in user with many direct chats and one long group chat. The
 * group is created through the app first, while its own database handle is still in use. Then that
 * handle is closed, and a separate connection writes chats, messages and reactions in one
 * transaction. The app must be started again afterwards.
 */
import { type ChatDb, createChatDb } from "../../src/chatdata/db/chatDb";
import { getDbKey } from "../../src/chatdata/db/dbKey";
import { closeDb } from "../../src/chatdata/db/handle";
import { useUserDirectoryStore } from "../../src/chatdata/directory/userDirectoryStore";
import type { Member } from "../../src/chatdata/model/conversation";
import type { ChatMessage } from "../../src/chatdata/model/message";
import { groupActions } from "../../src/chats/actions/groupActions";
import { fromMarkdown } from "../../src/content/markdown/fromMarkdown";
import { openDatabase } from "../../src/platform/database";
import { uuid } from "../../src/platform/random";
import { dbNameFor } from "../../src/session/account/accountScope";
import { myUserId } from "../../src/session/account/myUserId";
import { seededRandom } from "../../tests/support/seededRandom";

export interface HistorySize {
  /**
   * Includes the long chat: 1000 means 999 direct chats and the group.
   */
  conversations: number;
  /** The group that holds them is the newest conversation. */
  longChat: { title: string; messages: number };
}

const MINUTE_MS = 60_000;
const NAMES = ["Борис Орлов", "Vera Lind", "Глеб", "Dana Okafor", "Ева Ким"];
const TEXTS = [
  "Ok",
  "See you at eight 🙂",
  "Встречаемся **в полдень** у главного входа, __не опаздывай__",
  "The tickets are here: https://example.com/tickets/2481",
  "Я посмотрел оба варианта. Первый дешевле, но до станции идти двадцать минут, а второй прямо у моря.",
  "A message long enough to fill both lines of the preview, and then to be cut short. ".repeat(3),
];
const REACTIONS = ["👍", "❤️", "😂"];

/**
 * The fixed seed makes the choice of texts, senders and replies the same in each run. Ids and
 * times still differ.
 */
const random = seededRandom(1);

/** Writes past the stores, for speed: the app shows it after its next start. */
export async function fillHistory({ conversations, longChat }: HistorySize): Promise<void> {
  // The server must know a group, or the app drops it. So the chats that are on this device only are direct ones.
  const groupId = await groupActions.create(uuid(), longChat.title, []);
  // The user is one of the six members, so some of the messages picked below are the user's own
  // and get the status "sent".
  const members = [{ userId: myUserId(), displayName: "Anna" }]
    .concat(NAMES.map((displayName) => ({ userId: uuid(), displayName })))
    .map((member): Member => ({ ...member, role: "member" }));

  const peers = Array.from({ length: conversations - 1 }, (_, index) => ({
    id: uuid(),
    displayName: `${random.pick(NAMES)} ${index + 1}`,
  }));
  // The direct chats below store only the id of the peer; the name is kept here.
  useUserDirectoryStore.getState().rememberUsers(peers);

  const file = { name: dbNameFor(myUserId()), key: await getDbKey(myUserId()) };
  const [connection] = await Promise.all([openDatabase(file), closeDb()]);
  // SQLite reads a negative size as KiB, so this allows a page cache of about 400 MB.
  await connection.execute("PRAGMA cache_size = -400000");
  // A single commit for everything is far faster than one for each row, and a failure leaves no
  // half-filled history.
  await connection.transaction(async (tx) => {
    const db = createChatDb(tx);
    await addChats(db, peers);
    await db.ensureConversation({ id: groupId, type: "group", members }, { lastMessageAt: Date.now() });
    await addMessages(db, groupId, longChat.messages, members);
  });
  // Every start would read the whole history in the log again; a history that has grown has no such log.
  await connection.execute("PRAGMA wal_checkpoint(TRUNCATE)");
  await connection.close();
}

async function addChats(db: ChatDb, peers: readonly { id: string }[]): Promise<void> {
  for (const [index, peer] of peers.entries()) {
    // The first chat is 30 minutes old and each further one 30 minutes older, so all of them stay
    // below the group. The unread counts run 1, 2, 0 and again.
    const [id, age] = [uuid(), index + 1];
    await db.ensureConversation(
      { id, type: "direct", peerUserId: peer.id },
      { lastMessageAt: Date.now() - age * 30 * MINUTE_MS },
    );
    const lastMessagePreview = fromMarkdown(random.pick(TEXTS)).body;
    await db.applyProtocolColumns(id, { lastMessagePreview, unreadCount: age % 3 });
  }
}

/** Every message ends in its number, counted from 1. */
async function addMessages(
  db: ChatDb,
  conversationId: string,
  count: number,
  members: Member[],
): Promise<void> {
  const end = Date.now();
  const messages: ChatMessage[] = [];
  for (let number = 1; number <= count; number++) {
    const before = messages.at(-1);
    // This makes runs of messages by one sender. A free pick among six can hit the same person
    // too, so about half of the messages continue a run: 0.4 + 0.6 / 6.
    const senderId = before && random.chance(0.4) ? before.senderId : random.pick(members).userId;
    // Near the beginning `at` may reach back too far and give undefined; such a message is simply
    // no reply.
    const replied = random.chance(0.1) ? messages.at(-random.int(1, 5)) : undefined;
    // The messages are ten minutes apart and the last is sent at `end`: three of them lie 20, 10
    // and 0 minutes back.
    messages.push({
      ...fromMarkdown(`${random.pick(TEXTS)} №${number}.`),
      conversationId,
      senderId,
      msgId: uuid(),
      serverId: uuid(),
      kind: "text",
      status: senderId === myUserId() ? "sent" : "received",
      sentAt: end - (count - number) * 10 * MINUTE_MS,
      replyTo: replied && { senderId: replied.senderId, msgId: replied.msgId, excerpt: "…" },
    });
  }
  await db.insertMessagesWithIds(messages);

  for (const { senderId, msgId, sentAt } of messages.filter(() => random.chance(0.05))) {
    await db.upsertReaction({
      conversationId,
      targetSenderId: senderId,
      targetMsgId: msgId,
      reactorId: random.pick(members).userId,
      emoji: [random.pick(REACTIONS)],
      reactedAt: sentAt,
    });
  }
}
