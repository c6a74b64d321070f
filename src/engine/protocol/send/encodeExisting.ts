import type { ChatMessage } from "../../../chatdata/model/message";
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

/**
 * The envelope of a stored outgoing message, under the id of the first attempt, so that a receiver who has
 * it already keeps one copy. Nothing when the row no longer holds enough, as when its live key is gone.
 */
export async function encodeExistingEnvelope(
  message: ChatMessage,
  keyFor: LiveKeyLookup,
): Promise<string | undefined> {
  const { kind, conversationId, msgId, replyTo, forwardedFrom, groupId } = message;
  const { media, contact, sticker, location, live, groupCall } = message;
  if (kind === "group_call") {
    return groupCall && encodeGroupCallEnvelope(conversationId, msgId, groupCall.callId);
  }
  if (kind === "live_location") {
    const key = live && (await keyFor(conversationId, live.sessionId));
    return key ? encodeLiveLocationEnvelope(conversationId, msgId, live.sessionId, key) : undefined;
  }
  if (kind === "media" && media) {
    return encodeMediaEnvelope(conversationId, msgId, media, message, replyTo, forwardedFrom, groupId);
  }
  if (kind === "contact" && contact) {
    return encodeContactEnvelope(conversationId, msgId, contact, forwardedFrom, groupId);
  }
  if (kind === "sticker" && sticker) {
    return encodeStickerEnvelope(conversationId, msgId, sticker, replyTo, forwardedFrom);
  }
  if (kind === "location" && location) {
    return encodeLocationEnvelope(conversationId, msgId, location, replyTo, forwardedFrom);
  }
  return encodeTextEnvelope(conversationId, message, msgId, replyTo, forwardedFrom, groupId);
}
