import { UPDATES_PAGE_SIZE } from "../../src/wire/constants";
import type { DifferencePage, Update } from "../../src/wire/updates";
import { cardsOf } from "../accounts/cards";
import type { Caller } from "../backend";
import type { LogEntry } from "../state/account";
import { ptsOf } from "./log";

const USER_FIELDS = new Set(["userId", "byUserId", "peerUserId", "senderId", "pinnedById"]);

function usersNamedBy(update: Update): string[] {
  if (update.type === "updateUser") return [update.user.id];
  return Object.entries(update).flatMap(([field, value]) =>
    USER_FIELDS.has(field) && typeof value === "string" ? [value] : [],
  );
}

function isFor({ device, session }: Caller, { update, hiddenFrom }: LogEntry): boolean {
  return session.role === "pending" ? update.type === "updatePrimarySwitch" : hiddenFrom !== device.id;
}

/** What follows `pts` in the caller's log. Reading moves nothing: the cursor is the device's own. */
export function readPage(caller: Caller, pts: string | undefined, limit: number): DifferencePage {
  const { backend, account } = caller;
  const { start, entries } = account.log;
  const present = { pts: ptsOf(account) };
  if (!pts) return { type: "updates.differenceEmpty", state: present };

  let next = /^\d+$/.test(pts) ? Number(pts) - start : -1;
  if (next < 0 || next > entries.length) return { type: "updates.differenceTooLong", state: present };

  const updates: Update[] = [];
  const pageSize = Math.min(limit, UPDATES_PAGE_SIZE);
  while (next < entries.length && updates.length < pageSize) {
    const entry = entries[next++];
    if (entry && isFor(caller, entry)) updates.push(entry.update);
  }
  if (updates.length === 0) return { type: "updates.differenceEmpty", state: present };

  return {
    type: "updates.difference",
    updates,
    users: cardsOf(backend, updates.flatMap(usersNamedBy), account),
    state: { pts: String(start + next) },
    hasMore: next < entries.length,
  };
}
