import { useMemo } from "react";
import { serviceMessageText } from "./noticeTexts";
import { useServiceChatStore } from "./serviceChatStore";

/** The service chat as the chat list shows it: the time and text of its newest notice. */
export interface ServiceChatSummary {
  lastMessageAt: number;
  preview: string;
  unreadCount: number;
}

/** Undefined while there are no notices; the same object for as long as nothing changes. */
export function useServiceChatSummary(): ServiceChatSummary | undefined {
  const newest = useServiceChatStore((state) => state.messages.at(-1));
  const unreadCount = useServiceChatStore((state) => state.unreadCount());
  return useMemo(
    () =>
      newest && {
        lastMessageAt: Date.parse(newest.createdAt) || 0,
        preview: serviceMessageText(newest),
        unreadCount,
      },
    [newest, unreadCount],
  );
}
