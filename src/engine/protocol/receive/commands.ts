import type { ConversationMeta } from "../../../chatdata/model/conversation";
import { messagePreviewText } from "../../../chatdata/previews/messagePreview";
import type { ReactionEnvelope } from "../../../content/envelope/envelope";
import type { TransportEnvelope } from "../../../wire/hub";
import { firstSentAt } from "../heal/megolm";
import { noteSentCommand } from "../heal/sentCommands";
import { type Period, serverTimeOf } from "../period";
import { ackAfterIngested, ackCommitted } from "./acknowledge";
import { waitsForEarlier } from "./heldBack";
import { COMMAND, type IncomingResult, noticeChatOf } from "./incomingResult";
import type { OpenedCommand } from "./openEnvelope";
import { writeCommand } from "./writeCommand";

/** An edit, a deletion or a reaction: written in one transaction with its mark, and acknowledged after it. */
export async function applyIncomingCommand(
  period: Period,
  envelope: TransportEnvelope,
  { command, franking, place }: OpenedCommand,
): Promise<IncomingResult> {
  const { id, conversationId, senderId } = envelope;
  const isReaction = command.kind === "reaction";
  const label = `${isReaction ? "реакция" : "команда"} ${id}`;

  if (!isReaction && waitsForEarlier(period, envelope)) return COMMAND;

  // It is unknown when the server could not be asked. Its history may be on the way, so an edit is kept for that.
  const conversation = period.state.conversation(conversationId);
  if (command.conversationId !== conversationId) {
    console.warn(
      `[chat] conversationId ${isReaction ? "реакции" : "команды"} ≠ транспортному у ${id} — возможна подмена`,
    );
    await ackAfterIngested(period, envelope);
    return COMMAND;
  }

  if (!isReaction) await period.state.ensureThreadLoaded(conversationId);
  const sentAt = place ? await firstSentAt(period, place) : serverTimeOf(period, envelope);
  // This device may be the only one that is there when somebody asks for the command again.
  if (senderId === period.state.myUserId()) await noteSentCommand(period, command, sentAt);
  try {
    await writeCommand(period.writer, command, { conversationId, senderId, sentAt, franking, ingested: id });
  } catch (error) {
    console.warn(`[chat] ${label} не записалась — ждём редоставку:`, error);
    return COMMAND;
  }
  ackCommitted(period, envelope);
  return isReaction && conversation ? reactionNotice(period, conversation, senderId, command) : COMMAND;
}

/** Only somebody else's reaction to a message of the user's is worth a notification. */
async function reactionNotice(
  period: Period,
  conversation: ConversationMeta,
  reactorId: string,
  { target, emoji: all }: ReactionEnvelope,
): Promise<IncomingResult> {
  const myUserId = period.state.myUserId();
  const emoji = all.at(-1);
  if (!emoji || target.senderId !== myUserId || reactorId === myUserId) return COMMAND;
  const message = await period.db
    .getMessageByAddress(conversation.id, target.senderId, target.msgId)
    .catch(() => null);
  if (message?.deleted) return COMMAND;
  const targetPreview = message ? messagePreviewText(message, period.hooks.stickerEmoji) : "";
  return {
    kind: "reaction",
    emoji,
    targetPreview,
    ...noticeChatOf(conversation.id, conversation.type, conversation),
  };
}
