import type { ConversationMeta } from "../../../chatdata/model/conversation";
import { messagePreviewText } from "../../../chatdata/previews/messagePreview";
import type { CommandEnvelope, ReactionEnvelope } from "../../../content/envelope/envelope";
import type { FrankingRecord } from "../../../content/franking/record";
import { type Arrival, type ProtocolContext, serverTimeOf, sessionOver } from "../context";
import { ackAfterIngested, ackCommitted } from "./acknowledge";
import { waitsForEarlier } from "./heldBack";
import { COMMAND, type IncomingResult, noticeChatOf, SKIPPED } from "./incomingResult";
import { writeCommand } from "./writeCommand";

/** An edit, a deletion or a reaction: written in one transaction with its mark, and acknowledged after it. */
export async function applyIncomingCommand(
  context: ProtocolContext,
  arrival: Arrival,
  command: CommandEnvelope,
  franking?: FrankingRecord,
): Promise<IncomingResult> {
  const { envelope, epoch } = arrival;
  const { id, conversationId, senderId } = envelope;
  const isReaction = command.kind === "reaction";
  const label = `${isReaction ? "реакция" : "команда"} ${id}`;
  if (sessionOver(context, epoch, label)) return SKIPPED;

  if (!isReaction && waitsForEarlier(context, envelope)) return COMMAND;

  const conversation = context.state.conversation(conversationId);
  const isMisrouted = command.conversationId !== conversationId;
  if (isMisrouted) {
    console.warn(
      `[chat] conversationId ${isReaction ? "реакции" : "команды"} ≠ транспортному у ${id} — возможна подмена`,
    );
  }
  if (isMisrouted || !conversation) {
    await ackAfterIngested(context, arrival);
    return COMMAND;
  }

  if (!isReaction) await context.state.ensureThreadLoaded(conversationId);
  if (sessionOver(context, epoch, label)) return SKIPPED;
  try {
    const sentAt = serverTimeOf(context, envelope);
    await writeCommand(context.writer, command, { conversationId, senderId, sentAt, franking, ingested: id });
  } catch (error) {
    console.warn(`[chat] ${label} не записалась — ждём редоставку:`, error);
    return COMMAND;
  }
  if (sessionOver(context, epoch, label)) return SKIPPED;
  ackCommitted(context, envelope);
  return isReaction ? reactionNotice(context, conversation, senderId, command) : COMMAND;
}

/** Only somebody else's reaction to a message of the user's is worth a notification. */
async function reactionNotice(
  context: ProtocolContext,
  conversation: ConversationMeta,
  reactorId: string,
  { target, emoji: all }: ReactionEnvelope,
): Promise<IncomingResult> {
  const myUserId = context.state.myUserId();
  const emoji = all.at(-1);
  if (!emoji || target.senderId !== myUserId || reactorId === myUserId) return COMMAND;
  const message = await context
    .db()
    .then((db) => db.getMessageByAddress(conversation.id, target.senderId, target.msgId))
    .catch(() => null);
  if (message?.deleted) return COMMAND;
  const targetPreview = message ? messagePreviewText(message, context.hooks.stickerEmoji) : "";
  return {
    kind: "reaction",
    emoji,
    targetPreview,
    ...noticeChatOf(conversation.id, conversation.type, conversation),
  };
}
