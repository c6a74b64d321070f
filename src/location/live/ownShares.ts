import { databaseItem } from "../../chatdata/db/databaseItem";
import { quietly } from "../../foundation/async/quietly";
import { t } from "../../foundation/i18n/translate";
import { isRecord } from "../../foundation/json";
import { AppState } from "../../foundation/trackedToolkit";
import { createSerialQueue } from "../../platform/serialQueue";
import { keepForAccount } from "../../session/account/keepForAccount";
import { startLiveSharingNative, stopLiveSharingNative, updateLiveSharingNative } from "./locationBridge";

export interface LiveShare {
  sessionId: string;
  until: number;
}

/** These are this device's shares, by conversation id. */
export type OwnShares = Record<string, LiveShare>;

/** Every change of the own shares is one task of this queue, together with telling the location service. */
export const withShares = createSerialQueue();

const isShare = (entry: [string, unknown]): entry is [string, LiveShare] =>
  isRecord(entry[1]) && typeof entry[1].sessionId === "string" && typeof entry[1].until === "number";

const parseShares = (stored: unknown): OwnShares =>
  isRecord(stored) ? Object.fromEntries(Object.entries(stored).filter(isShare)) : {};

const kept = keepForAccount(databaseItem("liveMyShares"), parseShares);

/** Fails until the list could be read once: a share that is taken for none would run on. */
export const loadMine = () => kept().read();

export const saveMine = (shares: OwnShares) => kept().change(() => shares);

/**
 * A full disk must not keep a share running. One that stays in the stored list has ended on the server, which
 * refuses its next position.
 */
export const saveOrWarn = (shares: OwnShares) => quietly(saveMine(shares));

export const alive = (shares: OwnShares, now: number): OwnShares =>
  Object.fromEntries(Object.entries(shares).filter(([, { until }]) => until > now));

/** Removes the shares that have ended from the stored list. It must run as a task of `withShares`. */
export async function pruneMine(now: number): Promise<{ shares: OwnShares; wasPruned: boolean }> {
  const all = await loadMine();
  const shares = alive(all, now);
  const wasPruned = Object.keys(shares).length < Object.keys(all).length;
  if (wasPruned) await saveOrWarn(shares);
  return { shares, wasPruned };
}

/** Brings the location service in line with the shares. The system lets it start only in the foreground. */
export async function syncNative(shares: OwnShares): Promise<void> {
  const ends = Object.values(shares).map(({ until }) => until);
  if (ends.length === 0) return stopLiveSharingNative();

  const untilMs = Math.max(...ends);
  const title = ends.length === 1 ? t("geo.live.notif.one") : t("geo.live.notif.many", { n: ends.length });
  const stopLabel = t(ends.length === 1 ? "geo.live.stop" : "geo.live.stopAll");
  const isRunning = await updateLiveSharingNative(untilMs, title, stopLabel).catch(() => false);
  if (isRunning || AppState.currentState !== "active") return;
  await startLiveSharingNative(untilMs, title, stopLabel, t("geo.live.channel"));
}
