/*
 * Writes system lines into conversations, either singly or, for a change in a peer's security,
 * into each conversation shared with that peer. Both ways end in insertLine, whose null answer
 * tells the caller that nothing was added. A security change can also fail undelivered messages
 * and mark a span of the peer's messages as suspicious.
 */
import { uuid } from "../../../platform/random";
import type { ConversationMeta } from "../../model/conversation";
import type { ChatMessage } from "../../model/message";
import type { PeerSecurityLine, SystemLineRequest } from "../inputs";
import { SUSPICIOUS_WINDOW_TTL_MS } from "../peerSecurity";
import type { PeerSecurityResult } from "../sink";
import type { WriteContext } from "./context";
import { type AppliedStatus, failUndelivered } from "./outgoing";

/** How many of the newest messages are searched for a line that was already shown. */
export const EPISODE_WINDOW = 50;

/** A system line moves neither the preview nor the time nor the unread count of its conversation. */
export async function appendSystem(
  context: WriteContext,
  request: SystemLineRequest,
): Promise<ChatMessage | null> {
  return (await context.db.getConversation(request.conversationId)) ? insertLine(context, request) : null;
}

export async function appendSystemOnce(
  context: WriteContext,
  conversationId: string,
  body: string,
  myUserId: string,
): Promise<ChatMessage | null> {
  // A line further back than the window is not found, so it can be shown again within the same
  // episode.
  const recent = await context.db.getRecentMessages(conversationId, EPISODE_WINDOW);
  if (episodeLineShown(recent, body, myUserId)) return null;
  return appendSystem(context, { conversationId, body });
}

/** An episode is everything since another user last wrote. `messages` come oldest first. */
export function episodeLineShown(messages: readonly ChatMessage[], body: string, myUserId: string): boolean {
  // The search runs from the newest back, passing over the user's own messages and system lines
  // with another text. The line followed by an own message counts as shown; followed by a peer's
  // message it does not. If nothing decides, the answer is false.
  const deciding = messages.findLast((message) =>
    message.kind === "system" ? message.body === body : message.senderId !== myUserId,
  );
  return deciding?.kind === "system";
}

export async function applyPeerSecurity(
  context: WriteContext,
  { userId, lineId, body, sentAt, window, losesUndelivered }: PeerSecurityLine,
): Promise<PeerSecurityResult & { failed: AppliedStatus[] }> {
  const { db, now } = context;
  const shared = (await db.getConversations()).filter((conversation) => isSharedWith(conversation, userId));
  const lines: ChatMessage[] = [];
  const failed: AppliedStatus[] = [];
  for (const conversation of shared) {
    const line = await insertLine(context, { lineId, conversationId: conversation.id, body, sentAt });
    // A conversation that has the line already went through this change before, so its messages
    // are not failed a second time.
    if (!line) continue;
    lines.push(line);
    if (losesUndelivered && conversation.type === "direct")
      failed.push(...(await failUndelivered(context, conversation, sentAt)));
  }

  // Expired windows are pruned even when this change brings no window of its own.
  await db.pruneSuspiciousWindows(now() - SUSPICIOUS_WINDOW_TTL_MS);
  if (!window) return { lines, failed };
  // The saved window serves messages still to come, which appendIncoming checks against it; the
  // next call marks those already stored. Either one alone would leave part of the span unmarked.
  await db.saveSuspiciousWindow(userId, window.from, window.to);
  await db.markSuspicious(userId, window.from, window.to);
  return { lines, failed, mark: { senderId: userId, from: window.from, to: window.to } };
}

/**
 * A group without a member list counts as not shared, so it gets no line.
 */
function isSharedWith({ type, peerUserId, members = [] }: ConversationMeta, userId: string): boolean {
  return type === "direct" ? peerUserId === userId : members.some((member) => member.userId === userId);
}

/** Null when the conversation has the line already. Earlier builds gave it an id that differs from device to device. */
async function insertLine(
  { db, now }: WriteContext,
  { lineId = uuid(), conversationId, body, sentAt }: SystemLineRequest,
): Promise<ChatMessage | null> {
  const line: ChatMessage = {
    msgId: lineId,
    conversationId,
    senderId: "",
    kind: "system",
    body,
    sentAt: sentAt ?? now(),
    status: "received",
  };
  // Without a given time the line goes in as the newest, and what the insert returns takes
  // precedence over the provisional time from now().
  if (sentAt === undefined) {
    const place = await db.insertNewest(line);
    return place && { ...line, ...place };
  }
  // The whole line is passed, not just its id, because the same line may be stored under another
  // id.
  if (await db.hasSystemLine(line)) return null;
  const dbId = await db.insertMessageWithId(line);
  return dbId === null ? null : { ...line, dbId };
}
