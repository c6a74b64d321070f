import type { SentCommand } from "../../../chatdata/model/bookkeeping";
import {
  encodeDeleteEnvelope,
  encodeEditEnvelope,
  encodeReactionEnvelope,
} from "../../../content/envelope/encode";
import type { CommandEnvelope } from "../../../content/envelope/envelope";
import { quietly } from "../../../foundation/async/quietly";
import { isGroup, type Period } from "../period";

/** In a group nothing is sent again, since a late key opens the command itself. */
export async function noteSentCommand(
  period: Period,
  command: CommandEnvelope,
  sentAt: number,
): Promise<void> {
  const { conversationId, kind } = command;
  if (isGroup(period, conversationId)) return;
  const target =
    command.kind === "reaction"
      ? command.target
      : { senderId: period.state.myUserId(), msgId: command.targetMsgId };
  await quietly(period.db.noteSentCommand(conversationId, { kind, ...target, sentAt }));
}

/** Says what has become of the message since, so that no text is kept which the user has replaced or deleted. */
export async function encodeSentCommand(
  { db, state }: Period,
  conversationId: string,
  { kind, senderId, msgId }: SentCommand,
): Promise<string | undefined> {
  if (kind === "reaction") {
    const row = await db.getReaction(conversationId, senderId, msgId, state.myUserId());
    return encodeReactionEnvelope(conversationId, { senderId, msgId }, row?.emoji ?? []);
  }
  const message = await db.getMessageByAddress(conversationId, senderId, msgId);
  if (kind === "delete" || message?.deleted) return encodeDeleteEnvelope(conversationId, msgId);
  return message ? encodeEditEnvelope(conversationId, msgId, message) : undefined;
}
