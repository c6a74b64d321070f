import { MESSAGE_KINDS, type MessageContent } from "../../../chatdata/model/message";
import type { CommandEnvelope, Envelope, MessageEnvelope } from "../../../content/envelope/envelope";
import { withoutAbsent } from "../../../content/envelope/members";
import type { OpenedFranking } from "../../../content/franking/record";

/** Messages and edits can be reported, and so must match the sender's commitment. */
export const FRANKED_KINDS: ReadonlySet<string> = new Set([...MESSAGE_KINDS, "edit"]);

export type RowContent = MessageContent & { msgId: string };

export function isMessageEnvelope(envelope: Envelope): envelope is MessageEnvelope {
  return "clientMsgId" in envelope;
}

export function isCommandEnvelope(envelope: Envelope): envelope is CommandEnvelope {
  return envelope.kind === "edit" || envelope.kind === "delete" || envelope.kind === "reaction";
}

/**
 * Whether the reader will see what the sender has committed to. The server judges a report by the commitment, and takes a
 * reader who shows it another text for a forger.
 */
export function showsCommitted(envelope: Envelope, { msgId, body }: OpenedFranking): boolean {
  if (envelope.kind === "edit") return envelope.targetMsgId === msgId && envelope.body === body;
  if (!isMessageEnvelope(envelope)) return false;
  const shown = rowContentOf(envelope);
  return shown.msgId === msgId && shown.body === body;
}

/** What the row of a message holds, whether it is opened on arrival or later. */
export function rowContentOf(envelope: MessageEnvelope): RowContent {
  return withoutAbsent({
    msgId: envelope.clientMsgId,
    kind: envelope.kind,
    body: "",
    ...membersOf(envelope),
  });
}

function membersOf(envelope: MessageEnvelope): Partial<MessageContent> {
  switch (envelope.kind) {
    case "text": {
      const { body, entities, replyTo, forwardedFrom, groupId } = envelope;
      return { body, entities, replyTo, forwardedFrom, groupId };
    }
    case "media": {
      const { media, body = "", entities, replyTo, forwardedFrom, groupId } = envelope;
      return { media, body, entities, replyTo, forwardedFrom, groupId };
    }
    case "contact": {
      const { displayName, phones, userId, userName, forwardedFrom, groupId } = envelope;
      return { contact: withoutAbsent({ displayName, phones, userId, userName }), forwardedFrom, groupId };
    }
    case "sticker": {
      const { sticker, replyTo, forwardedFrom } = envelope;
      return { sticker, replyTo, forwardedFrom };
    }
    case "location": {
      const { location, replyTo, forwardedFrom } = envelope;
      return { location, replyTo, forwardedFrom };
    }
    case "live_location":
      return { live: { sessionId: envelope.sessionId } };
    case "group_call":
      return { groupCall: { callId: envelope.callId } };
  }
}
