import type { TextKey } from "../../foundation/i18n/bundles";
import { t } from "../../foundation/i18n/translate";
import type { ConversationMeta } from "../model/conversation";
import type { MessageStatus } from "../model/message";

export interface StatusGlyph {
  /** Begins with a space, so that it can follow a time. */
  glyph: string;
  read: boolean;
  ticks?: 1 | 2;
}

/** The delivery mark of an own message; a received one has none. */
export function statusGlyph(
  { status, sentAt }: { status?: MessageStatus; sentAt: number },
  conversation?: Pick<ConversationMeta, "peerDeliveredUpTo" | "peerReadUpTo">,
): StatusGlyph | undefined {
  if (status === "sending") return { glyph: " 🕓", read: false };
  if (status === "failed") return { glyph: " !", read: false };
  if (status === "queued") return { glyph: " ⏳", read: false };
  if (status !== "sent") return undefined;

  const isReachedBy = (mark: number | undefined) => mark !== undefined && mark !== 0 && sentAt <= mark;
  if (isReachedBy(conversation?.peerReadUpTo)) return { glyph: " ✓✓", read: true, ticks: 2 };
  if (isReachedBy(conversation?.peerDeliveredUpTo)) return { glyph: " ✓✓", read: false, ticks: 2 };
  return { glyph: " ✓", read: false, ticks: 1 };
}

const LABELS: Record<string, TextKey> = {
  " 🕓": "chats.marks.sending",
  " !": "chats.marks.failed",
  " ⏳": "chats.marks.queued",
  " ✓": "chats.marks.sent",
  " ✓✓": "chats.deliveredTo",
};

/** What a screen reader says for the mark. */
export function statusLabel({ glyph, read }: StatusGlyph): string | undefined {
  const key = read ? "chats.marks.read" : LABELS[glyph];
  return key && t(key);
}
