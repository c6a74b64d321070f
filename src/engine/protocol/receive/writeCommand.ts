import type { ChatWriter } from "../../../chatdata/writer/chatWriter";
import type { CommandEnvelope } from "../../../content/envelope/envelope";
import type { FrankingRecord } from "../../../content/franking/record";

/**
 * The server vouches for these facts about a command. An edit or a deletion applies only to messages of this
 * sender.
 */
interface CommandOrigin {
  conversationId: string;
  senderId: string;
  sentAt: number;
  franking?: FrankingRecord;
  /** The envelope to mark as received, in the command's own transaction. */
  ingested?: string;
}

export function writeCommand(
  writer: ChatWriter,
  command: CommandEnvelope,
  origin: CommandOrigin,
): Promise<void> {
  const { conversationId, senderId, sentAt, franking, ingested } = origin;
  switch (command.kind) {
    case "edit": {
      const { targetMsgId, body, entities } = command;
      const edit = { conversationId, senderId, targetMsgId, body, entities, editedAt: sentAt, franking };
      return writer.applyEdit(edit, { ingested });
    }
    case "delete": {
      const { targetMsgId } = command;
      return writer.applyDelete({ conversationId, senderId, targetMsgId }, { ingested });
    }
    case "reaction": {
      const { senderId: targetSenderId, msgId: targetMsgId } = command.target;
      const reaction = { reactorId: senderId, emoji: command.emoji, reactedAt: sentAt };
      return writer.applyReaction({ conversationId, targetSenderId, targetMsgId, ...reaction }, { ingested });
    }
  }
}
