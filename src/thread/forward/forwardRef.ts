import type { ChatMessage } from "../../chatdata/model/message";
import { withoutAbsent } from "../../content/envelope/members";
import type { ForwardRef } from "../../content/envelope/payloads";

/** A forward of a forward keeps the first origin, even an empty one: its author was hidden on purpose. */
export function buildForwardRef(
  message: ChatMessage,
  senderName: string | undefined,
  hideAuthor: boolean,
): ForwardRef {
  const { senderId, sentAt, forwardedFrom } = message;
  const origin = forwardedFrom ?? { senderId, senderName: senderName || undefined, sentAt };
  return withoutAbsent(hideAuthor ? { sentAt: origin.sentAt } : origin);
}
