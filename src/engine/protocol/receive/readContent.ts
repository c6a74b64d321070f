import type { Envelope } from "../../../content/envelope/envelope";
import { t } from "../../../foundation/i18n/translate";
import type { TransportEnvelope } from "../../../wire/hub";
import { isMessageEnvelope, type RowContent, rowContentOf } from "./envelopeContent";

/** Where the envelope came from. One that is opened late has no kind any more. */
type Origin = Pick<TransportEnvelope, "id" | "conversationId"> &
  Partial<Pick<TransportEnvelope, "envelopeKind">>;

/** What the row of a decrypted envelope shows, if only a notice that it cannot be shown. */
export function readContent(
  { id, conversationId, envelopeKind }: Origin,
  inner: Envelope | null,
  plaintext: string,
): RowContent & { unparsedPayload?: string } {
  if (!inner) return { ...noticeRow(id, t("chats.unsupportedMessage")), unparsedPayload: plaintext };
  if (inner.conversationId !== conversationId) {
    console.warn(`[chat] conversationId конверта ≠ транспортному у ${id} — возможна подмена`);
    return noticeRow(isMessageEnvelope(inner) ? inner.clientMsgId : id, t("chats.crossChatMessage"));
  }
  if (!isMessageEnvelope(inner)) {
    console.warn(`[chat] ${inner.kind} внутри ${envelopeKind ?? "ретро-конверта"} у ${id} — игнорирую`);
    return noticeRow(id, t("chats.unrenderableMessage"));
  }
  return rowContentOf(inner);
}

export function noticeRow(msgId: string, body: string): RowContent {
  return { msgId, kind: "text", body };
}
