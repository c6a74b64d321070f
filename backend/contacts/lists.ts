import type { InputOf } from "../../src/wire/api";
import type { BlockedPage, ContactEntry } from "../../src/wire/contacts";
import type { UserCard } from "../../src/wire/records";
import { accountOf } from "../accounts/accounts";
import { cardOf, cardsOf } from "../accounts/cards";
import type { Caller } from "../backend";
import { iso } from "../core/time";
import type { People } from "../state/account";
import { savedEachOther } from "./phoneBook";

const MIN_QUERY_LENGTH = 3;

export const entriesOf = (people: People): ContactEntry[] =>
  [...people].map(([userId, since]) => ({ userId, date: iso(since) }));

/** A number is shown only between two who have each other in their phone books. */
export function contactEntries({ backend, account }: Caller): ContactEntry[] {
  return entriesOf(account.contacts).map((entry) => {
    const other = accountOf(backend, entry.userId);
    return savedEachOther(account, other) ? { ...entry, phoneNumber: other.phoneNumber } : entry;
  });
}

/** The latest first. The offset is a place in that order, so unblocking between two pages skips nobody. */
export function blockedPage(
  { backend, account }: Caller,
  { offsetDate, offsetId = "", limit }: InputOf<"contacts.getBlocked">,
): BlockedPage {
  const placeOf = ({ date, userId }: ContactEntry) => `${date} ${userId}`;
  const remaining = entriesOf(account.blocked)
    .filter((entry) => !offsetDate || placeOf(entry) < placeOf({ date: offsetDate, userId: offsetId }))
    .sort((a, b) => (placeOf(a) < placeOf(b) ? 1 : -1));
  const page = remaining.slice(0, limit);
  const last = remaining.length > limit ? page.at(-1) : undefined;
  const userIds = page.map(({ userId }) => userId);
  return {
    users: cardsOf(backend, userIds, account),
    count: account.blocked.size,
    nextOffsetDate: last?.date,
    nextOffsetId: last?.userId,
  };
}

/** By user name: those that begin with the query first, and among them the shortest. */
export function searchUsers({ backend, account }: Caller, query: string, limit: number): UserCard[] {
  const wanted = query.trim().replace(/^@/, "").toLowerCase();
  if (wanted.length < MIN_QUERY_LENGTH) return [];
  return [...backend.state.accounts.values()]
    .map((found) => ({ found, at: found.userName.toLowerCase().indexOf(wanted) }))
    .filter(({ found, at }) => at >= 0 && found !== account && !found.blocked.has(account.id))
    .sort((a, b) => a.at - b.at || a.found.userName.length - b.found.userName.length)
    .slice(0, limit)
    .map(({ found }) => cardOf(found, account));
}
