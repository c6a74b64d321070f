/*
 * Turns a signed notice into the texts and the chat message that the app shows. The short form is
 * also the last resort of the longer ones, so no notice is shown blank.
 */
import type { ChatMessage } from "../../chatdata/model/message";
import { fromMarkdown } from "../../content/richText";
import { t } from "../../foundation/i18n/translate";
import type { ServiceNotice } from "../../wire/service";

export const SERVICE_CHAT_CONVERSATION_ID = "service";
export const SERVICE_CHAT_SENDER_ID = "service";

/** The short form, for the chat list and for notifications. */
export function serviceMessageText({ kind, body, summary }: ServiceNotice): string {
  // Markdown is reduced to its plain text. Any other kind, also one this code does not know, gives
  // its summary.
  const text = kind === "markdown" ? fromMarkdown(body ?? "").body : summary;
  return text?.trim() || t("service.eventUnknown");
}

export function serviceEventFullText(notice: ServiceNotice): string | undefined {
  // An event with a blank body falls back to its short form; other kinds have no full event text.
  return notice.kind === "event" ? notice.body?.trim() || serviceMessageText(notice) : undefined;
}

export function serviceMessageToChatMessage(notice: ServiceNotice): ChatMessage {
  const source = notice.kind === "markdown" ? notice.body?.trim() : serviceEventFullText(notice);
  const { body, entities } = fromMarkdown(source || serviceMessageText(notice));
  // An unreadable `createdAt` parses to NaN, which becomes 0.
  return {
    msgId: notice.id,
    conversationId: SERVICE_CHAT_CONVERSATION_ID,
    senderId: SERVICE_CHAT_SENDER_ID,
    kind: "text",
    body,
    ...(entities?.length ? { entities } : {}),
    sentAt: Date.parse(notice.createdAt) || 0,
    status: "received",
  };
}
