import type { ChatMessage, MessageContent } from "../../../chatdata/model/message";
import {
  encodeContactEnvelope,
  encodeGroupCallEnvelope,
  encodeLiveLocationEnvelope,
  encodeLocationEnvelope,
  encodeMediaEnvelope,
  encodeStickerEnvelope,
  encodeTextEnvelope,
} from "../../../content/envelope/encode";
import type { LiveKeyLookup } from "../deps";

type Row = MessageContent & Pick<ChatMessage, "conversationId" | "msgId">;

/**
 * The envelope of a stored outgoing message, under the id of the first attempt, so that a receiver who has
 * it already keeps one copy. Nothing when the row no longer holds enough, as when its live key is gone.
 */
export async function encodeExistingEnvelope(row: Row, keyFor: LiveKeyLookup): Promise<string | undefined> {
  const { conversationId, live } = row;
  return encodeRow(row, live && (await keyFor(conversationId, live.sessionId)));
}

/** The one place where a row becomes an envelope. The key of a live location is not in its row. */
export function encodeRow(row: Row, liveKey?: string | null): string | undefined {
  const { kind, conversationId, msgId, replyTo, forwardedFrom, groupId } = row;
  const { media, contact, sticker, location, live, groupCall } = row;
  switch (kind) {
    case "group_call":
      return groupCall && encodeGroupCallEnvelope(conversationId, msgId, groupCall.callId);
    case "live_location":
      if (!live || !liveKey) return undefined;
      return encodeLiveLocationEnvelope(conversationId, msgId, live.sessionId, liveKey);
    case "media":
      if (!media) break;
      return encodeMediaEnvelope(conversationId, msgId, media, row, replyTo, forwardedFrom, groupId);
    case "contact":
      if (!contact) break;
      return encodeContactEnvelope(conversationId, msgId, contact, forwardedFrom, groupId);
    case "sticker":
      if (!sticker) break;
      return encodeStickerEnvelope(conversationId, msgId, sticker, replyTo, forwardedFrom);
    case "location":
      if (!location) break;
      return encodeLocationEnvelope(conversationId, msgId, location, replyTo, forwardedFrom);
    case "text":
    case "system":
      break;
    default:
      kind satisfies never;
  }
  return encodeTextEnvelope(conversationId, row, msgId, replyTo, forwardedFrom, groupId);
}
