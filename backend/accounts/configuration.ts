import type { AccountLimits } from "../../src/wire/account";
import { RING_TIMEOUT_S } from "../../src/wire/phone";
import type { Backend } from "../backend";
import { isRecord } from "../core/checks";
import { MINUTE_MS, SECOND_MS } from "../core/time";
import { AVATAR_MAX_BYTES } from "../files/avatars";
import type { Account } from "../state/account";

export const CODE_LIFE_MS = 15 * MINUTE_MS;

const DEFAULT_LIMITS: AccountLimits = {
  chatMediaMaxBytes: 104857600,
  videoMaxHeight: 720,
  videoBitrateKbps: 2500,
  videoAllowOriginal: false,
  forwardMaxChats: 5,
  chatDeleteForBoth: true,
  groupCallRingMax: 8,
  streakRestores: { paidEnabled: true, freeLeft: 1, credits: 0 },
  premium: { type: "premiumInactive" },
};

type Config = Record<string, unknown>;

/** Sections are merged member by member; anything else is replaced. */
function merge(base: Config, patch: Config): Config {
  const patched = Object.entries(patch).map(([key, value]) => {
    const old = Object.hasOwn(base, key) ? base[key] : undefined;
    return [key, isRecord(old) && isRecord(value) ? merge(old, value) : value];
  });
  return { ...base, ...Object.fromEntries(patched) };
}

/** For what is not named here the client has defaults of its own. */
export function appConfig({ state, guards }: Backend): Config {
  const defaults = {
    otpTtlSec: CODE_LIFE_MS / SECOND_MS,
    otpResendCooldownSec: guards.codeResendWaitMs / SECOND_MS,
    avatarMaxBytes: AVATAR_MAX_BYTES,
    features: {
      signUp: true,
      location: true,
      moodPhotos: true,
      phoneVerificationMethods: ["incomingCall", "sms"],
    },
    streaks: { enabled: true, visibleFrom: 3, restoreWindowHours: 48, pauses: [] },
    update: null,
  };
  return merge(defaults, state.appConfig);
}

export const limitsOf = (account: Account): AccountLimits => ({ ...DEFAULT_LIMITS, ...account.limits });

/**
 * Clients ignore a version lower than one they have seen. The version follows the real clock, so a restart
 * never lowers it.
 */
export function raiseConfigVersion(backend: Backend): void {
  backend.configVersion = Math.max(backend.configVersion + 1, Date.now());
}

export function patchAppConfig(backend: Backend, patch: Config): void {
  backend.state.appConfig = merge(backend.state.appConfig, patch);
  raiseConfigVersion(backend);
}

/** How long a call rings. The client reads the same setting. */
export function ringTimeoutMs({ state }: Backend): number {
  const seconds = state.appConfig.callRingTimeoutSec;
  return (typeof seconds === "number" && seconds > 0 ? seconds : RING_TIMEOUT_S) * SECOND_MS;
}
