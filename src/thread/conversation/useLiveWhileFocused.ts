import { useCallback, useId } from "react";
import { useGroupCallStore } from "../../calls/group/groupCallStore";
import { useChatStore } from "../../chatdata/chatData";
import { flushQueuedMessages } from "../../engine/chatEngine";
import { conversationSubscription, userSubscription } from "../../engine/realtime/subscriptions";
import { useTypingStore } from "../../engine/typing/typingStore";
import { bestEffort } from "../../foundation/async/bestEffort";
import { type Stop, stopAll } from "../../foundation/async/stop";
import { setRepeating } from "../../platform/clock";
import { useFocusEffect } from "../../platform/navigation";
import type { Thread } from "./useThread";

/** Makes up for a start or an end of a call that the hub did not bring. */
const GROUP_CALL_REFRESH_MS = 120_000;

/** While the thread has the focus, its messages are loaded and the server tells what happens in it. */
export function useLiveWhileFocused({ meta: { id, peerUserId }, isDraft, isGroup }: Thread): void {
  // A thread that is left after the next one has opened must take nothing from it.
  const holder = `thread ${useId()}`;
  useFocusEffect(
    useCallback(() => {
      void useChatStore.getState().hydrateConversation(id);
      bestEffort(flushQueuedMessages(), "[chat] очередь не отправлена:");
      if (isDraft) return;

      conversationSubscription.acquire(id, holder);
      return stopAll([
        () => conversationSubscription.release(holder),
        isGroup ? followGroupCall(id) : followPeer(id, peerUserId, holder),
      ]);
    }, [id, peerUserId, isDraft, isGroup, holder]),
  );
}

function followGroupCall(conversationId: string) {
  const refresh = () => void useGroupCallStore.getState().refresh(conversationId);
  refresh();
  return setRepeating(refresh, GROUP_CALL_REFRESH_MS);
}

function followPeer(conversationId: string, peerUserId: string | undefined, holder: string): Stop {
  const stopTyping = useTypingStore.getState().watch(conversationId);
  if (peerUserId) userSubscription.acquire(peerUserId, holder);
  return stopAll([stopTyping, () => userSubscription.release(holder)]);
}
