/*
 * Measures two steps between a stored message and its row, without a browser: mirroring a
 * committed batch into the in-memory store, and building thread rows from a window of messages.
 * The first is run with few and many conversations and with a short and a long window, which shows
 * whether its cost grows with either. Both take their messages from the same generator.
 */
import { expect, it } from "vitest";
import { chatStoreSink, useChatStore } from "../src/chatdata/chatData";
import { type ConversationMeta, PROTOCOL_KEYS } from "../src/chatdata/model/conversation";
import { emptyChatMemoryState } from "../src/chatdata/store/chatState";
import { buildThreadItems } from "../src/chatdata/thread/threadItems";
import { aMessage } from "../tests/support/messages";
import { medianMs, report } from "./report";

const RUNS = 50;
const MINUTE_MS = 60_000;

const conversation = (id: string): ConversationMeta => ({
  id,
  type: "group",
  lastMessageAt: 0,
  lastMessagePreview: "",
  unreadCount: 0,
});

/**
 * The number sets the ids and the time alike, so later messages have higher ids: `messagesFrom(30,
 * 2)` gives m30 and m31, sent at 1,800,000 and 1,860,000 ms.
 */
const messagesFrom = (first: number, length: number) =>
  Array.from({ length }, (_, offset) => first + offset).map((n) =>
    aMessage(`m${n}`, { dbId: n, serverId: `s${n}`, sentAt: n * MINUTE_MS }),
  );

it.each([
  [10, 30],
  [1000, 30],
  [1000, 5000],
])("mirrors a committed batch among %d conversations, into a window of %d", async (conversations, held) => {
  // "chat" is one of the count, hence one fewer of the others.
  const ids = ["chat", ...Array.from({ length: conversations - 1 }, (_, n) => `other${n}`)];
  const state = {
    ...emptyChatMemoryState(),
    conversations: Object.fromEntries(ids.map((id) => [id, conversation(id)])),
    messages: { ...Object.fromEntries(ids.map((id) => [id, []])), chat: messagesFrom(0, held) },
  };
  // Numbered from `held` on, so no message of the batch is in the window yet.
  const batch = messagesFrom(held, 50).map((message) => ({ message, own: false }));
  const value = await medianMs(RUNS, () => {
    // Puts the window back before each run, or the batch would meet its own messages from the run
    // before.
    useChatStore.setState(state);
    chatStoreSink.incomingCommitted(batch, [{ meta: conversation("chat"), changed: PROTOCOL_KEYS }]);
  });
  expect(useChatStore.getState().messages.chat).toHaveLength(held + 50);
  report({
    what: `50 messages into the store: ${conversations} chats, window of ${held}`,
    value,
    unit: "ms",
  });
});

it.each([30, 5000])("builds the rows of a window of %d", async (length) => {
  const window = messagesFrom(0, length);
  const value = await medianMs(RUNS, () => buildThreadItems(window));
  report({ what: `Thread rows of a window of ${length}`, value, unit: "ms" });
});
