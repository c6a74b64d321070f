// A signal about a user matters only while that user is the watched one.

import type { ContactAction } from "../../wire/updates";

type RefreshPresence = (userIds: string[]) => unknown;

export interface WatchedUserActions {
  resubscribe(): void;
  refresh: RefreshPresence;
}

export function handlePresenceSignal(
  event: { userId: string },
  watchedUserId: string | undefined,
  refresh: RefreshPresence,
): void {
  if (watchedUserId && event.userId === watchedUserId) refresh([watchedUserId]);
}

export function handleMoodSignal(
  event: { userId: string },
  watchedUserId: string | undefined,
  refreshUser: (userId: string) => unknown,
): void {
  if (watchedUserId && event.userId === watchedUserId) refreshUser(watchedUserId);
}

/** What the server tells of a user depends on the contact relation, which it judges at each watch. */
export function handleWatchedContactChange(
  userId: string,
  watchedUserId: string | undefined,
  actions: WatchedUserActions,
): void {
  if (userId !== watchedUserId) return;
  actions.resubscribe();
  actions.refresh([userId]);
}

/**
 * An existing conversation learns of a lost contact by turning read-only; a chat that is still a draft learns
 * it only here.
 */
export function handleDraftPeerContactChange(
  userId: string,
  action: { type: ContactAction },
  watchedUserId: string | undefined,
  hasDirectConversation: (userId: string) => boolean,
  actions: WatchedUserActions,
): void {
  if (action.type !== "deleted" || userId !== watchedUserId || hasDirectConversation(userId)) return;
  handleWatchedContactChange(userId, watchedUserId, actions);
}
