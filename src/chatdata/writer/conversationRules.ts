import { cutsPair } from "../../content/text/characters";
import { t } from "../../foundation/i18n/translate";
import {
  PROTOCOL_KEYS,
  type ProtocolColumns,
  type ProtocolPatch,
  STORE_KEYS,
  type StorePatch,
} from "../model/conversation";
import type { ChatMessage, MessageStatus } from "../model/message";
import { patchOf, presentKeys } from "../model/patch";
import { messagePreviewText, type StickerEmojiLookup } from "../previews/messagePreview";

/** In UTF-16 units, before the ellipsis. */
export const PREVIEW_MAX = 80;

export function previewOf(message: ChatMessage, own: boolean, stickerEmoji?: StickerEmojiLookup): string {
  const text = (own ? t("chats.youPrefix") : "") + messagePreviewText(message, stickerEmoji);
  if (text.length <= PREVIEW_MAX) return text;
  // Half a surrogate pair would not survive the way into the database.
  return `${text.slice(0, cutsPair(text, PREVIEW_MAX) ? PREVIEW_MAX - 1 : PREVIEW_MAX)}…`;
}

export function protocolOf(meta: ProtocolColumns): ProtocolColumns {
  const { lastMessageAt, lastMessagePreview, lastMessageMsgId, lastMessageStatus, unreadCount } = meta;
  return { lastMessageAt, lastMessagePreview, lastMessageMsgId, lastMessageStatus, unreadCount };
}

/** The store columns that the record sets or clears. */
export function storeColumnsOf(record: StorePatch): StorePatch {
  return Object.fromEntries(presentKeys(record, STORE_KEYS).map((key) => [key, record[key]]));
}

/** The patch that turns `before` into `after`. */
export function diffProtocol(before: ProtocolColumns | undefined, after: ProtocolColumns): ProtocolPatch {
  return patchOf(
    after,
    PROTOCOL_KEYS.filter((key) => !before || before[key] !== after[key]),
  );
}

/** A message that arrives late counts as unread, but takes the preview only when there is none. */
export function afterIncoming(
  protocol: ProtocolColumns | undefined,
  { msgId, sentAt, own }: { msgId: string; sentAt: number; own: boolean },
  preview: string,
): ProtocolColumns {
  const counters = {
    lastMessageAt: Math.max(protocol?.lastMessageAt ?? 0, sentAt),
    unreadCount: (protocol?.unreadCount ?? 0) + (own ? 0 : 1),
  };
  if (protocol?.lastMessagePreview && sentAt < protocol.lastMessageAt) return { ...protocol, ...counters };
  return {
    ...counters,
    lastMessagePreview: preview,
    ...(own && { lastMessageMsgId: msgId, lastMessageStatus: "sent" }),
  };
}

/** What the user has just written is the last message, even when the device's clock is behind. */
export function afterOutgoing(
  protocol: ProtocolColumns,
  message: Pick<ChatMessage, "msgId" | "sentAt">,
  preview: string,
): ProtocolColumns {
  return {
    ...protocol,
    lastMessageAt: message.sentAt,
    lastMessagePreview: preview,
    lastMessageMsgId: message.msgId,
    lastMessageStatus: "sending",
  };
}

export function afterStatus(
  protocol: ProtocolColumns,
  msgId: string,
  status: MessageStatus,
): ProtocolColumns | null {
  if (protocol.lastMessageMsgId !== msgId || protocol.lastMessageStatus === status) return null;
  return { ...protocol, lastMessageStatus: status };
}
