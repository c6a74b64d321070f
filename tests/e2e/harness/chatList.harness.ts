/*
 * Launches the app and hands made-up incoming messages straight to chatWriter, with no server
 * involved. Both exports build their messages with messageTo, whose shared counter keeps the ids
 * from repeating.
 */
import { chatWriter } from "../../../src/chatdata/chatData";
import type { IncomingMessage } from "../../../src/chatdata/writer/inputs";
import { launchApp } from "../../../src/shell/entry";

launchApp();

const MINUTE_MS = 60_000;
const BODIES = [
  "See you at eight",
  "A message long enough to fill both lines of the preview, and then to be cut short",
];
let sent = 0;

/**
 * The chat number alone decides the id, type, sender and text, so receiveIn(4) lands in the same
 * group that addConversations made.
 */
function messageTo(chat: number, sentAt: number): IncomingMessage {
  const id = `m${++sent}`;
  return {
    msgId: id,
    serverId: id,
    conversationId: `chat${chat}`,
    conversationType: chat % 4 === 0 ? "group" : "direct",
    senderId: `00000000-0000-4000-8000-${String(chat).padStart(12, "0")}`,
    body: BODIES[chat % BODIES.length] ?? "",
    sentAt,
  };
}

/** Conversations that only this device knows of, each with one unread message. */
export async function addConversations(count: number): Promise<void> {
  // Times rise by a minute with the chat number and stay in the past: for a count of 3 they lie 3,
  // 2 and 1 minutes ago.
  const first = Date.now() - count * MINUTE_MS;
  await chatWriter.appendIncoming(
    Array.from({ length: count }, (_, n) => messageTo(n, first + n * MINUTE_MS)),
  );
}

export async function receiveIn(chat: number): Promise<void> {
  await chatWriter.appendIncoming([messageTo(chat, Date.now())]);
}
