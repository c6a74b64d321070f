/*
 * Decides whether a build must or should be updated, and recognises the server's refusals. The two
 * parsers turn an HTTP answer or a hub error into an `UpgradeSignal`, which `decideUpdateMode`
 * weighs together with the configured limits. The last two functions settle when a decision may be
 * shown. All of them are free of state: build, time and call status come in as arguments.
 */
import { isRecord, parseJson } from "../../foundation/json";
import { toText } from "../../foundation/toText";
import { ApiErrorCode } from "../../wire/errors";
import type { UpdateConfig } from "./appConfig";

/**
 * Three days, or 259200000 ms.
 */
export const SOFT_UPDATE_INTERVAL_MS = 3 * 24 * 3_600_000;

/** The server's refusal of this build. */
export interface UpgradeSignal {
  storeUrl: string;
  /** 0: no build is named, so every build is refused. */
  minBuild: number;
  /** Not cleared for as long as the process lives. */
  sticky?: boolean;
}

export type UpdateDecision = { kind: "forced" | "soft"; storeUrl: string } | { kind: "none" };

const HUB_REFUSAL = /Status code '426'|negotiate '426'|UPGRADE_REQUIRED/;
/**
 * Excluding braces inside the match confines it to one flat object, so any text around the JSON is
 * left out.
 */
const HUB_REFUSAL_BODY = /\{[^{}]*"error"\s*:\s*"UPGRADE_REQUIRED"[^{}]*\}/;

const isPositive = (value: number) => Number.isFinite(value) && value > 0;

export function parseUpgradeRequired(status: number | undefined, body: unknown): UpgradeSignal | null {
  // An undefined status skips this check, for callers that have only a body; the body must then
  // name the error itself.
  if (status !== undefined && status !== 426) return null;
  if (!isRecord(body) || body.error !== ApiErrorCode.UpgradeRequired) return null;
  return {
    storeUrl: typeof body.storeUrl === "string" ? body.storeUrl : "",
    minBuild: typeof body.minBuild === "number" ? body.minBuild : 0,
  };
}

/** The hub's client keeps neither status nor body of a refused connection, only a text that quotes them. */
export function upgradeSignalFromHubError(error: unknown): UpgradeSignal | null {
  const text = toText((isRecord(error) ? error.message : undefined) ?? error ?? "");
  if (!HUB_REFUSAL.test(text)) return null;
  const body = parseJson(HUB_REFUSAL_BODY.exec(text)?.[0]);
  // A refusal without a readable body still counts. It names no build and therefore refuses every
  // one.
  return parseUpgradeRequired(undefined, body) ?? { storeUrl: "", minBuild: 0 };
}

export function decideUpdateMode(facts: {
  build: number;
  update: UpdateConfig | null;
  upgradeSignal: UpgradeSignal | null;
}): UpdateDecision {
  const { build, update, upgradeSignal } = facts;
  // A limit of 0 is never undercut, and a build equal to the limit is not below it.
  const isBelow = (limit: number) => isPositive(limit) && build < limit;
  const forcedByConfig = update && isBelow(update.minBuild);
  // A signal that names a build lapses once that build is reached: at 150, a `minBuild` of 151
  // forces an update and 150 does not.
  const forcedBySignal =
    upgradeSignal && (!isPositive(upgradeSignal.minBuild) || isBelow(upgradeSignal.minBuild));
  if (forcedByConfig || forcedBySignal) {
    return { kind: "forced", storeUrl: update?.storeUrl || upgradeSignal?.storeUrl || "" };
  }
  if (update && isBelow(update.recommendedBuild)) return { kind: "soft", storeUrl: update.storeUrl };
  return { kind: "none" };
}

/**
 * Only a forced update is held back during a call; a soft one passes through unchanged.
 */
export function deferForcedDuringCall(decision: UpdateDecision, callBusy: boolean): UpdateDecision {
  return callBusy && decision.kind === "forced" ? { kind: "none" } : decision;
}

export function shouldShowSoftUpdate(lastShownAt: number | null, now: number): boolean {
  if (lastShownAt === null || !Number.isFinite(lastShownAt)) return true;
  // A mark from the future would otherwise silence the prompt until the clock had caught up with
  // it and three more days had passed.
  const clockWentBack = now < lastShownAt;
  return clockWentBack || now - lastShownAt >= SOFT_UPDATE_INTERVAL_MS;
}
