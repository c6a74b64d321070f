import { useChatStore } from "../../chatdata/chatData";
import type { ChatMemoryState } from "../../chatdata/store/chatState";
import { type Stop, stopAll } from "../../foundation/async/stop";
import { onSight } from "../../foundation/inSight";
import { onReturn } from "../../foundation/onReturn";
import { serverClock } from "../../session/serverClock";
import type { ReadTracker } from "./readTracker";

/**
 * Tells at each return of the user whether the conversation has unread messages. What was sent while the phone slept, or
 * had no connection, often comes only once the thread is in sight, and is told of then.
 */
export function onWaking(
  conversationId: string,
  tracker: Pick<ReadTracker, "whenBack">,
  listener: (hasUnread: boolean) => void,
): Stop {
  let wokeAt = serverClock.now();
  const wake = () => {
    wokeAt = serverClock.now();
  };
  const unreadIn = ({ conversations }: ChatMemoryState) => conversations[conversationId]?.unreadCount ?? 0;
  const meet = () => {
    wake();
    listener(unreadIn(useChatStore.getState()) > 0);
  };
  return stopAll([
    onReturn(wake),
    onSight(meet),
    tracker.whenBack(meet),
    useChatStore.subscribe((state, before) => {
      if (unreadIn(state) <= unreadIn(before)) return;
      // The last of them may have been written just now.
      const first = state.messages[conversationId]?.[before.messages[conversationId]?.length ?? 0];
      if (first && first.sentAt < wokeAt) listener(true);
    }),
  ]);
}
