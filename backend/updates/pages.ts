/*
 * Answers a device that asks what has happened since its position in the account's update log. A
 * position within the log gets the entries after it, together with the cards of the users they
 * name. Any other position first gets the lasting entries, page by page, and then the answer that
 * the difference is too long.
 */
import { UPDATES_PAGE_SIZE } from "../../src/wire/constants";
import type { DifferencePage, Update } from "../../src/wire/updates";
import { cardsOf } from "../accounts/cards";
import type { Caller } from "../backend";
import type { LogEntry } from "../state/account";
import { lastingEntries, ptsOf } from "./log";

const USER_FIELDS = new Set(["userId", "byUserId", "peerUserId", "senderId", "pinnedById"]);

function usersNamedBy(update: Update): string[] {
  if (update.type === "updateUser") return [update.user.id];
  // Only fields at the top level are looked at; a user named deeper inside an update gets no card
  // through this.
  return Object.entries(update).flatMap(([field, value]) =>
    USER_FIELDS.has(field) && typeof value === "string" ? [value] : [],
  );
}

function isFor({ device, session }: Caller, { update, hiddenFrom }: LogEntry): boolean {
  return session.role === "pending" ? update.type === "updatePrimarySwitch" : hiddenFrom !== device.id;
}

function pageOf(
  { backend, account }: Caller,
  updates: Update[],
  position: number,
  hasMore: boolean,
): DifferencePage {
  const users = cardsOf(backend, updates.flatMap(usersNamedBy), account);
  return { type: "updates.difference", updates, users, state: { pts: String(position) }, hasMore };
}

/** For a device that has missed too much, before it reads everything anew. */
function lastingPage(caller: Caller, from: number, pageSize: number): DifferencePage | undefined {
  const page = lastingEntries(caller.account)
    .filter((entry) => entry.position > from && isFor(caller, entry))
    .slice(0, pageSize);
  const last = page.at(-1);
  const updates = page.map(({ update }) => update);
  // `hasMore` is true even on the last of these pages, so that the device asks once more and then
  // learns that it must read everything anew.
  return last && pageOf(caller, updates, last.position, true);
}

/** What follows `pts` in the caller's log. Reading moves nothing: the cursor is the device's own. */
export function readPage(caller: Caller, pts: string | undefined, limit: number): DifferencePage {
  const { start, entries } = caller.account.log;
  const present = { pts: ptsOf(caller.account) };
  if (!pts) return { type: "updates.differenceEmpty", state: present };

  const pageSize = Math.min(limit, UPDATES_PAGE_SIZE);
  // In a log that starts at 1, position "3" means index 2. An index equal to the length is valid:
  // that device has seen everything. The positions of lasting entries end in .5, so they fail the
  // integer check and lead back to `lastingPage`.
  let next = Number(pts) - start;
  if (!Number.isInteger(next) || next < 0 || next > entries.length)
    return (
      lastingPage(caller, Number(pts), pageSize) ?? { type: "updates.differenceTooLong", state: present }
    );

  const updates: Update[] = [];
  while (next < entries.length && updates.length < pageSize) {
    // `next` also moves past entries that are not for this device, or it would meet them again on
    // its next request.
    const entry = entries[next++];
    if (entry && isFor(caller, entry)) updates.push(entry.update);
  }
  if (updates.length === 0) return { type: "updates.differenceEmpty", state: present };

  return pageOf(caller, updates, start + next, next < entries.length);
}
