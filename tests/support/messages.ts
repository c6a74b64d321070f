import type { ChatMessage } from "../../src/chatdata/model/message";
import type { MediaDescriptor, MediaKind } from "../../src/content/envelope/payloads";

/** A text that Anna sent, unless the fields say otherwise. */
export function aMessage(msgId: string, fields: Partial<ChatMessage> = {}): ChatMessage {
  return {
    msgId,
    conversationId: "chat",
    senderId: "anna",
    kind: "text",
    body: "",
    sentAt: 1000,
    status: "received",
    ...fields,
  };
}

export function aDescriptor(mediaKind: MediaKind, fields: Partial<MediaDescriptor> = {}): MediaDescriptor {
  return {
    mediaKind,
    blobId: "blob",
    key: "k",
    iv: "i",
    sha256: "s",
    mime: "image/jpeg",
    size: 1,
    ...fields,
  };
}

/** The fields that make a message one of this media kind. */
export function asMedia(mediaKind: MediaKind, fields?: Partial<MediaDescriptor>) {
  return { kind: "media", media: aDescriptor(mediaKind, fields) } as const;
}
