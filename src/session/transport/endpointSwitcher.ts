/*
 * Moves the client between origins. A failed call starts a race among the candidates, and its
 * winner becomes the origin in use. While that is not the primary, the primary is probed on each
 * return to the foreground and hourly, and taken back once it answers. Module variables keep two
 * races, or two primary probes, from overlapping and hold the times that space them out.
 * `startEndpointSwitcher` wires this up and returns the function that undoes it.
 */
import { diagLog } from "../../foundation/diagnostics/diagLog";
import { onForeground } from "../../foundation/onForeground";
import { AppState } from "../../foundation/trackedToolkit";
import { now, setRepeating } from "../../platform/clock";
import { reloadAppConfig } from "../config/appConfigStore";
import { resetConfigVersion } from "../config/configVersion";
import { probeEndpoint, race } from "./endpointProbe";
import { canRace, PRIMARY_RECHECK_MS, PROBE_TIMEOUT_MS, shouldProbePrimary } from "./endpointRules";
import {
  getApiBaseUrl,
  getCandidates,
  getPrimary,
  getRejectedEndpoints,
  onEndpointChange,
  setApiBaseUrl,
  setNetworkFailureReporter,
  whenEndpointReady,
} from "./endpointStore";
import { clearHttpCache } from "./httpCache";

/**
 * Minus infinity makes the elapsed time infinite, so the first race and a forced check pass their
 * limits.
 */
const NEVER = Number.NEGATIVE_INFINITY;

let runningRace: Promise<boolean> | undefined;
let raceStartedAt = NEVER;
let primaryCheckedAt = NEVER;
let isProbingPrimary = false;

/** Resolves true when the origin changed. */
async function switchTo(origin: string, reason: "failure" | "primary-back"): Promise<boolean> {
  const current = getApiBaseUrl();
  if (origin === current) return false;
  diagLog("endpoint", `${current} → ${origin} (${reason})`);
  // The hour until the next unforced check counts from this move.
  if (origin !== getPrimary()) primaryCheckedAt = now();
  await setApiBaseUrl(origin);
  return true;
}

async function moveToLiveOrigin(): Promise<boolean> {
  await whenEndpointReady();
  const rejected = getRejectedEndpoints();
  if (rejected.length > 0)
    diagLog("endpoint", `отброшены адреса не с апекса основного: ${rejected.join(", ")}`);

  const winner = await race(getCandidates());
  // The winner may be the origin already in use; `switchTo` then gives false and the failed read
  // is not re-sent.
  if (winner) return switchTo(winner, "failure");
  diagLog("endpoint", "гонка: не ответил никто — сеть недоступна, адрес не меняю");
  return false;
}

async function onNetworkFailure(): Promise<boolean> {
  // Calls that fail during a race share its result, so each read among them can be re-sent after
  // the switch.
  if (runningRace !== undefined) return runningRace;
  if (!canRace(raceStartedAt, now())) return false;
  // Taken at the start, so a race of 4 s leaves 26 s of cooldown.
  raceStartedAt = now();
  runningRace = moveToLiveOrigin().finally(() => {
    runningRace = undefined;
  });
  return runningRace;
}

/** Unless forced, the primary is probed at most once an hour. */
export async function maybeReturnToPrimary(forced: boolean): Promise<void> {
  await whenEndpointReady();
  const primary = getPrimary();
  const isDue = shouldProbePrimary(getApiBaseUrl(), primary, forced ? NEVER : primaryCheckedAt, now());
  // No `await` stands between this test and the flag below, so two calls cannot both pass.
  if (isProbingPrimary || runningRace || !isDue) return;

  isProbingPrimary = true;
  // Noted before the probe, so a failed probe also puts off the next unforced one.
  primaryCheckedAt = now();
  try {
    if (await probeEndpoint(primary, PROBE_TIMEOUT_MS)) await switchTo(primary, "primary-back");
  } finally {
    isProbingPrimary = false;
  }
}

function forgetOldOrigin(): void {
  // The cache goes first: with an old ETag the reload could be answered 304 and bring back the old
  // origin's data.
  clearHttpCache();
  resetConfigVersion();
  void reloadAppConfig();
}

export function startEndpointSwitcher(): () => void {
  setNetworkFailureReporter(onNetworkFailure);
  const stopListening = onEndpointChange(forgetOldOrigin);
  const stopWatching = onForeground(() => void maybeReturnToPrimary(true));
  const stopRechecks = setRepeating(() => {
    if (AppState.currentState === "active") void maybeReturnToPrimary(false);
  }, PRIMARY_RECHECK_MS);
  // Storage may have restored another origin from the last run, so the primary gets its chance
  // right away.
  void maybeReturnToPrimary(true);

  return () => {
    setNetworkFailureReporter(null);
    stopListening();
    stopWatching();
    stopRechecks();
  };
}
