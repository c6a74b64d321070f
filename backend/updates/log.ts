import type { Update } from "../../src/wire/updates";
import type { Backend, Caller } from "../backend";
import type { Account, LastingEntry, UpdateLog } from "../state/account";

/** A device that is further behind reads everything anew. */
const KEPT_ENTRIES = 10000;
/** Trimming moves every entry, on disk too, so it waits until it is worth that. */
const TRIM_STEP = 1000;

/** Positions begin at 1, because a client takes 0 for "no position". */
export const emptyLog = (): UpdateLog => ({ start: 1, entries: [] });

export const ptsOf = ({ log }: Account) => String(log.start + log.entries.length);

/** The answer to a change that has been made. */
export const withPts = ({ account }: Caller) => ({ pts: ptsOf(account) });

export function appendUpdate(backend: Backend, account: Account, update: Update, hiddenFrom?: string): void {
  account.log.entries.push({ update, hiddenFrom });
  nudgeDevices(backend, account);
}

/** Makes every device of the account read everything anew. No entry can tell of a new role or of the demand for a PIN. */
export function restartLog(backend: Backend, account: Account): void {
  forgetOldest(account, account.log.entries.length);
  account.log.start++;
  nudgeDevices(backend, account);
}

/**
 * A device that reads everything anew learns what there is now, but of no warning, of no moderator's measure, and not that a
 * chat had been gone for a time.
 */
function isLasting({ id }: Account, update: Update): boolean {
  switch (update.type) {
    case "updatePeerSecurity":
    case "updateMessagesHidden":
      return true;
    case "updateChatDeleted":
      return update.date !== undefined;
    case "updateChatMediaDeleted":
      return update.reason === "moderation";
    case "updateChatCreated":
      // A warning goes into the direct chat, which may have been deleted before.
      return update.conversationType === "direct";
    case "updateChatParticipants":
      return update.userId === id && update.action.type === "deleted";
    default:
      return false;
  }
}

/** Before a device reads everything anew, it is told these, and of each chat only the latest of a type. */
export function lastingEntries(account: Account): LastingEntry[] {
  const { start, entries, lasting = [] } = account.log;
  const recent = entries.flatMap((entry, index) =>
    isLasting(account, entry.update) ? [{ ...entry, position: start + index + 0.5 }] : [],
  );
  const latest = new Map<string | number, LastingEntry>();
  for (const entry of [...lasting, ...recent]) {
    const { update, position } = entry;
    const isOfChat = "conversationId" in update && update.type !== "updateMessagesHidden";
    latest.set(isOfChat ? `${update.type} ${update.conversationId}` : position, entry);
  }
  return [...latest.values()].sort((one, other) => one.position - other.position);
}

/** Others fill the log too, and must not push out what it says against them. */
function forgetOldest(account: Account, count: number): void {
  const { log } = account;
  log.lasting = lastingEntries(account).filter(({ position }) => position < log.start + count);
  log.entries.splice(0, count);
  log.start += count;
}

function nudgeDevices(backend: Backend, account: Account): void {
  for (const device of account.devices.values()) {
    const connection = backend.connections.get(device);
    if (connection?.subscribed) connection.emit("updatesAvailable");
  }
}

export function trimLog(account: Account): void {
  const { length } = account.log.entries;
  if (length >= KEPT_ENTRIES + TRIM_STEP) forgetOldest(account, length - KEPT_ENTRIES);
}
