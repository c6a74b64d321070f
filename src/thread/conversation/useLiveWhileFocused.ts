import { useCallback } from "react";
import { useGroupCallStore } from "../../calls/group/groupCallStore";
import { useChatStore } from "../../chatdata/chatData";
import { flushQueuedMessages } from "../../engine/chatEngine";
import { conversationSubscription, userSubscription } from "../../engine/realtime/subscriptions";
import { useTypingStore } from "../../engine/typing/typingStore";
import { setRepeating } from "../../platform/clock";
import { useFocusEffect } from "../../platform/navigation";
import type { Thread } from "./useThread";

const HOLDER = "thread";
/** Makes up for a start or an end of a call that the hub did not bring. */
const GROUP_CALL_REFRESH_MS = 120_000;

/** While the thread has the focus, its messages are loaded and the server tells what happens in it. */
export function useLiveWhileFocused({ meta: { id, peerUserId }, isDraft, isGroup }: Thread): void {
  useFocusEffect(
    useCallback(() => {
      void useChatStore.getState().hydrateConversation(id);
      flushQueuedMessages().catch((error) => console.warn("[chat] очередь не отправлена:", error));
      if (isDraft) return;

      if (!isGroup) useTypingStore.getState().setWatched(id);
      conversationSubscription.acquire(id, HOLDER);
      const stopFollowing = isGroup ? followGroupCall(id) : followPeer(peerUserId);
      return () => {
        useTypingStore.getState().setWatched(null);
        conversationSubscription.release(HOLDER);
        stopFollowing?.();
      };
    }, [id, peerUserId, isDraft, isGroup]),
  );
}

function followGroupCall(conversationId: string) {
  const refresh = () => void useGroupCallStore.getState().refresh(conversationId);
  refresh();
  return setRepeating(refresh, GROUP_CALL_REFRESH_MS);
}

function followPeer(peerUserId: string | undefined) {
  if (!peerUserId) return undefined;
  userSubscription.acquire(peerUserId, HOLDER);
  return () => userSubscription.release(HOLDER);
}
