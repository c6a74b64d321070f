import { useChatStore } from "../../chatdata/chatData";
import type { ChatMemoryState } from "../../chatdata/store/chatState";
import { type Stop, stopAll } from "../../foundation/async/bestEffort";
import { onSight } from "../../foundation/inSight";
import { now } from "../../platform/clock";

/**
 * Tells at each return of the user whether the conversation has unread messages. What was sent while the phone slept
 * often comes only after that, and is told of then.
 */
export function onWaking(conversationId: string, listener: (hasUnread: boolean) => void): Stop {
  let wokeAt = 0;
  const hasUnread = ({ conversations }: ChatMemoryState) =>
    Boolean(conversations[conversationId]?.unreadCount);
  return stopAll([
    onSight(() => {
      wokeAt = now();
      listener(hasUnread(useChatStore.getState()));
    }),
    useChatStore.subscribe((state, before) => {
      if (!hasUnread(state) || hasUnread(before)) return;
      if ((state.conversations[conversationId]?.lastMessageAt ?? 0) < wokeAt) listener(true);
    }),
  ]);
}
