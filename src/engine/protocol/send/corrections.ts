import type { ChatMessage } from "../../../chatdata/model/message";
import { encodeEditEnvelope } from "../../../content/envelope/encode";
import type { Period } from "../period";

// A message may have failed, or be queued still, only because the server's answer was lost. Recipients who have it
// ignore a second copy, so a message that was edited meanwhile goes out again behind an edit. Recipients who never got
// the first copy ignore that edit, and get the new text with the message.

const markOf = (msgId: string) => `chat.editedWhileFailed.${msgId}`;

export async function noteCorrection({ db }: Period, msgId: string): Promise<void> {
  await db.setKv(markOf(msgId), "1");
}

export async function forgetCorrection({ db }: Period, msgId: string): Promise<void> {
  await db.deleteKv(markOf(msgId));
}

/** The envelope of the edit that has to go ahead of the row, if one has to. */
export async function correctionOf({ db }: Period, row: ChatMessage): Promise<string | undefined> {
  const { conversationId, msgId, body, entities } = row;
  const isMarked = await db.getKv(markOf(msgId));
  return isMarked ? encodeEditEnvelope(conversationId, msgId, { body, entities }) : undefined;
}
