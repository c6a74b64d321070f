/*
 * Runs one sweep at start and then one a minute, each walking the expiring tables, then every
 * account with its devices, then the streak reminders and the stored blobs. The steps run in
 * order, so one that throws ends that sweep and leaves the rest to the next.
 */
import { currentPin } from "./accounts/pin";
import type { Backend } from "./backend";
import { describeCrash } from "./core/refusal";
import { dropExpired, MINUTE_MS } from "./core/time";
import { dropExpiredBlobs } from "./files/blobs";
import { dropExpiredEnvelopes } from "./messaging/queue";
import { endLapsedPremium } from "./payments/products";
import { completeDueSwitch } from "./primarySwitch/timer";
import { remindOfStreaks } from "./streaks/reminders";
import { trimLog } from "./updates/log";

const SWEEP_EVERY_MS = MINUTE_MS;

/** Forgets what has run out, and reminds of the streaks that are about to. */
export async function sweep(backend: Backend): Promise<void> {
  const { state } = backend;
  const now = backend.now();
  // Built anew for each sweep, so that push queues added since the last one are included.
  const tables = [
    backend.hubTickets,
    state.refreshGrants,
    state.challenges,
    state.phoneChallenges,
    state.cabinetVisits,
    state.streakRestores,
    state.externalSignUps,
    state.providerVisits,
    state.floodWindows,
    state.links,
    state.endedSwitches,
    state.consoleLogins,
    state.identityKeys,
    state.directCalls,
    state.uploadTickets,
    state.downloadTickets,
    state.chatMedia,
    state.mediaUploads,
    ...state.pushQueues.values(),
  ];
  for (const table of tables) dropExpired(table, now);
  for (const account of state.accounts.values()) {
    trimLog(account);
    currentPin(backend, account);
    completeDueSwitch(backend, account);
    endLapsedPremium(backend, account);
    dropExpired(account.createdGroups, now);
    for (const device of account.devices.values()) dropExpiredEnvelopes(device, now);
  }
  remindOfStreaks(backend);
  await dropExpiredBlobs(backend);
}

export function startHousekeeping(backend: Backend): () => void {
  const run = () => {
    // Since sweep is async, even a synchronous throw inside it arrives here as a rejection, and
    // the timer keeps running.
    sweep(backend).catch((error) => backend.log(`sweep failed: ${describeCrash(error)}`));
  };
  run();
  const timer = setInterval(run, SWEEP_EVERY_MS);
  // Stops later sweeps only; one already under way runs to its end.
  return () => clearInterval(timer);
}
