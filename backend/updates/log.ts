import type { Update } from "../../src/wire/updates";
import type { Backend, Caller } from "../backend";
import type { Account, LogEntry, UpdateLog } from "../state/account";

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
  const { log } = account;
  forgetOldest(log, log.entries.length);
  log.start++;
  nudgeDevices(backend, account);
}

/** A device that reads everything anew learns of warnings and of a moderator's measures from nowhere else. */
const isLasting = ({ update }: LogEntry) =>
  update.type === "updatePeerSecurity" ||
  update.type === "updateMessagesHidden" ||
  (update.type === "updateChatMediaDeleted" && update.reason === "moderation");

/** Others fill the log too, and must not push out what it says against them. */
function forgetOldest(log: UpdateLog, count: number): void {
  const lasting = log.entries
    .splice(0, count)
    .map((entry, index) => ({ ...entry, position: log.start + index + 0.5 }))
    .filter(isLasting);
  if (lasting.length > 0) log.lasting = [...(log.lasting ?? []), ...lasting];
  log.start += count;
}

function nudgeDevices(backend: Backend, account: Account): void {
  for (const device of account.devices.values()) {
    const connection = backend.connections.get(device);
    if (connection?.subscribed) connection.emit("updatesAvailable");
  }
}

export function trimLog({ log }: Account): void {
  if (log.entries.length >= KEPT_ENTRIES + TRIM_STEP) forgetOldest(log, log.entries.length - KEPT_ENTRIES);
}
