import { chatDbLazy as db } from "../../src/chatdata/db/handle";
import type { Member } from "../../src/chatdata/model/conversation";
import type { ChatMessage } from "../../src/chatdata/model/message";
import { fromMarkdown } from "../../src/content/markdown/fromMarkdown";
import { uuid } from "../../src/platform/random";
import { myUserId } from "../../src/session/account/myUserId";
import { seededRandom } from "../../tests/support/seededRandom";

export interface HistorySize {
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
const MESSAGES_A_WRITE = 5000;

const random = seededRandom(1);

/** Writes past the stores, for speed: the app shows it after its next start. The server knows none of it. */
export async function fillHistory({ conversations, longChat }: HistorySize): Promise<void> {
  const members = [{ userId: myUserId(), displayName: "Anna" }]
    .concat(NAMES.map((displayName) => ({ userId: uuid(), displayName })))
    .map((member): Member => ({ ...member, role: "member" }));

  for (let age = 1; age < conversations; age++) {
    const id = uuid();
    const people = age % 4 === 0 ? { type: "group" as const, members } : { type: "direct" as const, peerUserId: uuid() };
    await db.ensureConversation(
      { id, title: `${random.pick(NAMES)} ${age}`, ...people },
      { lastMessageAt: Date.now() - age * 30 * MINUTE_MS },
    );
    const lastMessagePreview = fromMarkdown(random.pick(TEXTS)).body;
    await db.applyProtocolColumns(id, { lastMessagePreview, unreadCount: age % 3 });
  }
  await fillLongChat(longChat, members);
}

/** Every message ends in its number, counted from 1. */
async function fillLongChat({ title, messages: count }: HistorySize["longChat"], members: Member[]): Promise<void> {
  const conversationId = uuid();
  const end = Date.now();
  await db.ensureConversation({ id: conversationId, type: "group", title, members }, { lastMessageAt: end });

  const messages: ChatMessage[] = [];
  for (let number = 1; number <= count; number++) {
    const before = messages.at(-1);
    const senderId = before && random.chance(0.4) ? before.senderId : random.pick(members).userId;
    const replied = random.chance(0.1) ? messages.at(-random.int(1, 5)) : undefined;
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
  for (let start = 0; start < count; start += MESSAGES_A_WRITE) {
    await db.insertMessagesWithIds(messages.slice(start, start + MESSAGES_A_WRITE));
  }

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
