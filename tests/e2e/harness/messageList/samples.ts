/*
 * Builds the fixed content that the message list is shown with: names, numbered messages, one row
 * of each kind, and reactions. A numbered message depends on its index alone, while the rows of
 * every kind and their reactions are computed once, on import. Reactions and replies find their
 * messages by sender and id, so renaming a sample means changing its address in those tables too.
 * Times are counted from one start, a minute for each place in the order.
 */
import type { ChatMessage } from "../../../../src/chatdata/model/message";
import type { ReactionRow } from "../../../../src/chatdata/model/reaction";
import { fromMarkdown } from "../../../../src/content/richText";
import { aMessage, asMedia } from "../../../support/messages";

/**
 * Some senders and reactors, such as "far" and "a" to "g", have no entry here, so a reader of this
 * table needs a fallback.
 */
export const NAMES: Record<string, string> = {
  me: "Мария",
  anna: "Анна Белова",
  boris: "Борис",
  vera: "Вера",
};
/**
 * Months count from zero, so this is 12 May, nine in the morning in the browser's own time zone.
 */
export const START = new Date(2026, 4, 12, 9).getTime();
const MINUTE = 60_000;

const MINE = { senderId: "me", status: "sent" } as const;

/** Numbered messages of one to five lines, in runs of three. */
export function numbered(index: number): ChatMessage {
  // Messages 0 to 2 are one's own, 3 to 5 are from anna, 6 to 8 from boris, and 9 is one's own
  // again.
  const sender = [MINE, { senderId: "anna" }, { senderId: "boris" }][Math.floor(index / 3) % 3];
  // The phrase is repeated as often as the remainder of the index by 6: for index 4, 28 % 6 gives
  // 4, and for index 6 there is just the number. The trim drops the space after the last repeat.
  const text = fromMarkdown(`№${index}. ${"Слово за **слово**, и вот ".repeat((index * 7) % 6)}`.trim());
  return aMessage(`m${index}`, { ...sender, ...text, sentAt: START + index * MINUTE });
}

/**
 * The address of the "hello" sample. The quote in "jumbo3" adds offset 19, where "в субботу"
 * begins in that message's text, so a change to the greeting must move the offset too.
 */
const replyTo = { senderId: "anna", msgId: "hello" };
const CODE = "```ts\nconst answer = await ask(question, { patience: Infinity });\nreturn answer;\n```";

/**
 * The order sets the times, and the fields are applied last, over the parsed text. The two album
 * entries stand side by side because they share a groupId.
 */
const KINDS: [msgId: string, markdown: string, fields?: Partial<ChatMessage>][] = [
  ["created", "Анна Белова создала группу «Поход на выходных»", { kind: "system", senderId: "" }],
  ["hello", "Привет! Собираемся в субботу?"],
  ["styles", "**Жирный**, __курсив__, ~~зачёркнутый~~ и ++подчёркнутый++, код 48151623"],
  ["links", "[Борис](zuna://user/boris), глянь [маршрут](https://example.com/route) и example.com/map"],
  ["yes", "Да", MINE],
  ["reply", "Конечно, я уже собрала рюкзак", { ...MINE, replyTo, editedAt: START }],
  [
    "list",
    "Берём:\n- палатку на троих, ту, что не протекает\n- котелок\n\n> Кто опоздал, тот несёт",
    { senderId: "boris" },
  ],
  ["code", CODE, { senderId: "boris" }],
  ["jumbo", "🔥", MINE],
  [
    "jumbo3",
    "😂😂😂",
    { senderId: "vera", replyTo: { ...replyTo, quote: { text: "в субботу", offset: 19 } } },
  ],
  [
    "forward",
    "Электричка в 7:40",
    { senderId: "vera", forwardedFrom: { senderId: "far", senderName: "Расписание" } },
  ],
  ["deleted", "", { deleted: true }],
  ["reported", "Купите слона", { reportedAt: START }],
  ["suspicious", "Пришлите денег", { senderId: "boris", suspicious: true }],
  ["photo", "Вид с **вершины**", { ...asMedia("photo"), replyTo }],
  ["album1", "Три кадра", { ...MINE, ...asMedia("photo"), groupId: "album" }],
  ["album2", "", { ...MINE, ...asMedia("photo"), groupId: "album" }],
  ["voice", "", { senderId: "vera", ...asMedia("voice", { durationMs: 12_000 }) }],
  ["sticker", "", { senderId: "vera", kind: "sticker" }],
  ["place", "", { ...MINE, kind: "location" }],
  ["word", "Ааааа".repeat(14), { senderId: "boris" }],
  ["sending", "Выхожу", { ...MINE, status: "sending" }],
  ["failed", "Связь пропадает", { ...MINE, status: "failed" }],
];

/** One row of every kind. */
export const EVERY_KIND = KINDS.map(([msgId, markdown, fields], index) =>
  aMessage(msgId, { ...fromMarkdown(markdown), sentAt: START + index * MINUTE, ...fields }),
);

/**
 * A target is the sender and the message id with a colon between. It may recur with another emoji:
 * "boris:list" gathers four emoji from nine people.
 */
const REACTED: [target: string, emoji: string, reactors: string[]][] = [
  ["anna:hello", "👍", ["me", "boris"]],
  ["me:reply", "❤️", ["anna"]],
  ["me:reply", "🔥", ["me", "boris", "vera"]],
  ["boris:list", "👍", ["a", "b", "c", "d"]],
  ["boris:list", "😂", ["e", "f", "g"]],
  ["boris:list", "😮", ["anna"]],
  ["boris:list", "😢", ["vera"]],
  ["me:jumbo", "😮", ["anna"]],
  ["vera:sticker", "❤️", ["me"]],
];

export const REACTIONS: Record<string, ReactionRow[]> = {};
for (const [target, emoji, reactors] of REACTED) {
  const [targetSenderId = "", targetMsgId = ""] = target.split(":");
  const row = { conversationId: "chat", targetSenderId, targetMsgId, emoji: [emoji], reactedAt: START };
  // One row for each reactor, added to what the target already has. "me:reply" gets one row from
  // its first entry and three from the second, four in all.
  REACTIONS[target] = [...(REACTIONS[target] ?? []), ...reactors.map((reactorId) => ({ ...row, reactorId }))];
}
