import { afterEach, beforeEach, vi } from "vitest";
import { chatWriter, useChatStore } from "../../src/chatdata/chatData";
import { chatDbHandle, closeDb } from "../../src/chatdata/db/handle";
import type { IncomingMessage } from "../../src/chatdata/writer/inputs";
import { setActiveAccount } from "../../src/session/account/accountScope";

export const chats = useChatStore.getState;

/** Every test of the file gets an account with an empty database, a hydrated store and silent warnings. */
export function withFreshHistory(): void {
  let accounts = 0;
  beforeEach(async () => {
    vi.spyOn(console, "warn").mockImplementation(() => undefined);
    await setActiveAccount(`account${++accounts}`);
    await chats().hydrate();
  });
  afterEach(async () => {
    await chats().clear({ keepDisk: true });
    await closeDb();
    vi.restoreAllMocks();
  });
}

/** Anna's message number `n` in "chat": its id is "m<n>", and it was sent at `n`. */
export function incoming(n: number, fields: Partial<IncomingMessage> = {}): IncomingMessage {
  return {
    msgId: `m${n}`,
    serverId: `s${n}`,
    conversationId: "chat",
    conversationType: "group",
    senderId: "anna",
    body: `text ${n}`,
    sentAt: n,
    ...fields,
  };
}

export const annas = (n: number) => ({ senderId: "anna", msgId: `m${n}` });
export const receive = (...messages: IncomingMessage[]) => chatWriter.appendIncoming(messages);

export function send(msgId: string, sentAt: number) {
  return chats().appendOutgoing({ msgId, conversationId: "chat", senderId: "me", body: msgId, sentAt });
}

export const range = (first: number, last: number) =>
  Array.from({ length: last - first + 1 }, (_, n) => first + n);

/** Leaves Anna's messages 1 to `count` on disk only, as after a restart. */
export async function storeHistory(count: number): Promise<void> {
  await receive(...range(1, count).map((n) => incoming(n)));
  await chats().rehydrate();
}

export const shown = () => chats().messages.chat ?? [];
export const shownTimes = () => shown().map(({ sentAt }) => sentAt);

type Read =
  "getRecentMessages" | "getMessagesBefore" | "getMessagesAfter" | "getReactions" | "getConversations";

/** The next such read runs as usual (`read`), but its result is held back until `release`. */
export async function holdNext(name: Read) {
  const db: Record<Read, (...args: never[]) => Promise<unknown>> = await chatDbHandle();
  const original = db[name];
  const read = signal();
  const released = signal();
  db[name] = async (...args) => {
    db[name] = original;
    const result = await original(...args);
    read.give();
    await released.given;
    return result;
  };
  return { read: read.given, release: released.give };
}

function signal() {
  let give = () => {};
  const given = new Promise<void>((resolve) => {
    give = resolve;
  });
  return { given, give };
}

/** How often subscribers of the chat store were told of a change while `work` ran. */
export async function updatesDuring(work: () => unknown): Promise<number> {
  let updates = 0;
  const stop = useChatStore.subscribe(() => updates++);
  await work();
  stop();
  return updates;
}
