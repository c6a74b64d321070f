import { useCallback } from "react";
import { useChatStore } from "../../chatdata/chatData";
import { type ChatMessage, isUndecryptablePlaceholder } from "../../chatdata/model/message";
import { messagePreviewText } from "../../chatdata/previews/boundPreview";
import { t } from "../../foundation/i18n/translate";
import { areScreensInSight } from "../../foundation/inSight";
import { AccessibilityInfo } from "../../foundation/trackedToolkit";
import { useFocusEffect } from "../../platform/navigation";
import type { Thread } from "../conversation/useThread";

const tell = (lead: string, text: string) => AccessibilityInfo.announceForAccessibility(`${lead}: ${text}`);

/**
 * Tells a screen reader what comes while the thread is in front, and what could not be sent. The list cannot do so
 * itself: it would read out every row that is scrolled to.
 */
export function useSpokenNews({ meta: { id }, title, authorName }: Thread): void {
  useFocusEffect(
    useCallback(
      () =>
        useChatStore.subscribe((state, before) => {
          if (!areScreensInSight()) return;
          const { unreadCount = 0, lastMessagePreview = "" } = state.conversations[id] ?? {};
          // Pages of the history bring messages too, but none that has not been counted.
          const hasCome = unreadCount > (before.conversations[id]?.unreadCount ?? 0);
          const news = newestNews(state.messages[id], before.messages[id], hasCome);
          if (news?.status === "failed") tell(t("chats.marks.failed"), messagePreviewText(news));
          else if (news) tell(authorName(news.senderId), messagePreviewText(news));
          // A detached window does not get the message.
          else if (hasCome && state.hasNewer[id]) tell(title, lastMessagePreview);
        }),
      [id, title, authorName],
    ),
  );
}

/** The newest message that has just come, been decrypted or failed. */
function newestNews(
  window: readonly ChatMessage[] = [],
  before: readonly ChatMessage[] = [],
  hasCome: boolean,
): ChatMessage | undefined {
  if (window === before) return undefined;
  const known = new Map(before.map((message) => [message.dbId, message]));
  return window.findLast((message) => {
    const earlier = known.get(message.dbId);
    return isWorthTelling(message) && (earlier ? !isWorthTelling(earlier) : hasCome);
  });
}

function isWorthTelling(message: ChatMessage): boolean {
  if (message.status !== "received") return message.status === "failed";
  return message.kind !== "system" && !message.deleted && !isUndecryptablePlaceholder(message);
}
