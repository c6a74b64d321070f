/*
 * Joins pages of blocked users into one list and takes single users out, always by returning a
 * list and never by changing the one given.
 */
import type { BlockedPage } from "../../wire/contacts";

/** All pages that have been read, with the total and the offsets of the last one. */
export interface BlockedList extends BlockedPage {
  hasMore: boolean;
}

export const EMPTY_BLOCKED_LIST: BlockedList = { users: [], count: 0, hasMore: false };

export function appendBlockedPage(list: BlockedList, page: BlockedPage): BlockedList {
  const { count, nextOffsetDate, nextOffsetId } = page;
  const byId = new Map(list.users.map((user) => [user.id, user]));
  // A user on two pages keeps the first place and card: anna, boris and then boris, vera give
  // anna, boris, vera.
  for (const user of page.users) if (!byId.has(user.id)) byId.set(user.id, user);
  // An empty page ends the paging even if it names an offset.
  const hasMore = Boolean(nextOffsetDate) && page.users.length > 0;
  return { users: [...byId.values()], count, nextOffsetDate, nextOffsetId, hasMore };
}

export function removeBlocked(list: BlockedList, userId: string): BlockedList {
  const users = list.users.filter(({ id }) => id !== userId);
  // If nobody was removed, the same object comes back, so React sees no change.
  return users.length === list.users.length ? list : { ...list, users, count: Math.max(0, list.count - 1) };
}
