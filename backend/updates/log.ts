import type { Update } from "../../src/wire/updates";
import type { Backend, Caller } from "../backend";
import type { Account, UpdateLog } from "../state/account";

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

/**
 * Empties the log, so that every device of the account reads everything anew. No entry can tell of a new role or
 * of the demand for a PIN.
 */
export function restartLog(backend: Backend, account: Account): void {
  account.log = { start: Number(ptsOf(account)) + 1, entries: [] };
  nudgeDevices(backend, account);
}

function nudgeDevices(backend: Backend, account: Account): void {
  for (const device of account.devices.values()) {
    const connection = backend.connections.get(device);
    if (connection?.subscribed) connection.emit("updatesAvailable");
  }
}

export function trimLog({ log }: Account): void {
  if (log.entries.length < KEPT_ENTRIES + TRIM_STEP) return;
  log.start += log.entries.splice(0, log.entries.length - KEPT_ENTRIES).length;
}
