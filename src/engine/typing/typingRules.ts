import type { MediaKind } from "../../content/envelope/payloads";
import { t } from "../../foundation/i18n/translate";
import type { TypingAction } from "../../wire/hub";

export const SEND_INTERVAL_MS = 4000;
/** Longer than the interval, so that a lasting action does not flicker. */
export const EXPIRE_MS = 6000;

export type OngoingAction = Exclude<TypingAction, "cancel">;

export interface SentAction {
  action: TypingAction;
  sentAt: number;
}

export function nextSend(last: SentAction | undefined, action: TypingAction, now: number): boolean {
  if (action === "cancel") return last !== undefined && last.action !== "cancel";
  return last?.action !== action || now - last.sentAt >= SEND_INTERVAL_MS;
}

interface PillFacts {
  pendingDecryption: number;
  activity: { action: string } | null;
}

/** The status pill of a thread's header; null for no pill. */
export function pillText({ pendingDecryption, activity }: PillFacts): string | null {
  if (pendingDecryption > 0) return t("chats.receivingMessages", { count: pendingDecryption });
  if (!activity) return null;
  // A newer build may send an action that this one has no text for.
  return t(`chats.typing.${activity.action}`) ?? t("chats.typing.typing");
}

export function uploadActionFor(mediaKind: MediaKind): OngoingAction {
  if (mediaKind === "photo") return "uploadPhoto";
  return mediaKind === "video" || mediaKind === "videoNote" ? "uploadVideo" : "uploadFile";
}
