import { chatWriter } from "../../chatdata/chatData";
import type { ChatMessage } from "../../chatdata/model/message";
import type { OutgoingMediaRow } from "../../chatdata/model/outgoingMedia";
import { myUserId } from "../../session/account/myUserId";

/**
 * The chat store does not say when a write of its has failed. Were the row to go on all the same, its sender would
 * be left with a sent message that has neither file nor key after the next start. So the step fails, and is repeated.
 */
export async function requireStored(
  { conversationId, msgId }: OutgoingMediaRow,
  holdsResult: (stored: ChatMessage) => boolean,
): Promise<void> {
  const senderId = myUserId();
  const stored = await chatWriter.enqueue("readOutgoingMedia", (db) =>
    db.getMessageByAddress(conversationId, senderId, msgId),
  );
  if (stored && !holdsResult(stored)) throw new Error(`The media of ${msgId} was not stored.`);
}
