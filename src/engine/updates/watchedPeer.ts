/*
 * Passes news about the other person of a direct conversation on to the realtime signal handlers,
 * together with the current user subscription and the two renewals in `watchAnew`. Stores and
 * subscription are read at each call, so no copy is kept here.
 */
import { useChatStore } from "../../chatdata/chatData";
import { findDirectConversation } from "../../chatdata/conversations/findDirectConversation";
import { usePresenceStore } from "../../chatdata/directory/presenceStore";
import type { UpdateOf } from "../../wire/updates";
import {
  handleDraftPeerContactChange,
  handleWatchedContactChange,
  type WatchedUserActions,
} from "../realtime/signalHandlers";
import { userSubscription } from "../realtime/subscriptions";

const watchAnew: WatchedUserActions = {
  resubscribe: () => userSubscription.resubscribe(),
  refresh: (userIds) => usePresenceStore.getState().refresh(userIds),
};

export function directConversationIdOf(userId: string): string | undefined {
  // A null from the search becomes undefined, the one value `contactChanged` takes for no
  // conversation.
  return findDirectConversation(useChatStore.getState().conversations, userId) ?? undefined;
}

export function contactChanged({ userId, action }: UpdateOf<"updateContact">): void {
  const hasDirectConversation = (id: string) => directConversationIdOf(id) !== undefined;
  handleDraftPeerContactChange(userId, action, userSubscription.current(), hasDirectConversation, watchAnew);
}

export function readOnlyChanged(conversationId: string): void {
  const peerUserId = useChatStore.getState().conversations[conversationId]?.peerUserId;
  // A conversation that the store lacks, or one without a peer, is passed over.
  if (peerUserId) handleWatchedContactChange(peerUserId, userSubscription.current(), watchAnew);
}
