import { isRecord, parseJson } from "../../foundation/json";
import { now } from "../../platform/clock";
import { create } from "../../platform/store";
import { readTabItem, removeTabItem, setTabItem } from "../../platform/tabMemory";
import type { RecoveryChallenge } from "../../wire/auth";
import { EMAIL_CODE_LENGTH } from "../../wire/constants";
import type { AccountPinState, IsoTime } from "../../wire/records";
import { pinRetryAtFromState } from "../pin/pinRules";
import { RECOVERY_CODE_TTL_MS } from "./recoveryRules";

/** What the recovery screens share. Its code and its password live in memory only. */
export interface RecoveryDraft {
  authHash: string;
  emailShown: string;
  /** Digits of the code. */
  length: number;
  /** Seconds until another code may be asked for. */
  timeout: number;
  delivered: boolean;
  hasPassword: boolean;
  /** The server forced the recovery at a sign-in. */
  lockedByProtection: boolean;
  codeIssuedAt: number;
  /** The code is stored here once the server has accepted it. */
  code: string | null;
  pinState: AccountPinState | null;
  pinRetryAt: IsoTime | null;
  /** Kept while the PIN step runs. */
  newPassword: string | null;
}

interface RecoveryDraftState {
  draft: RecoveryDraft | null;
  start(draft: RecoveryDraft): void;
  /** A new code was sent, which voids the old one. */
  refreshed(timeout: number, delivered: boolean): void;
  codeVerified(code: string, pinState: AccountPinState): void;
  codeExpired(): void;
  passwordChosen(newPassword: string): void;
  passwordForgotten(): void;
  pinPaused(pinRetryAt: IsoTime | null): void;
  pinStateChanged(pinState: AccountPinState): void;
  clear(): void;
}

const DEFAULT_RESEND_SEC = 60;
const UNVERIFIED = { code: null, pinState: null, pinRetryAt: null };
const KEPT_KEY = "recovery.draft";

/**
 * A phone may reload the page while its user is in the mail app. Without this, the mailed code would open nothing, and
 * there are only a few in a day.
 */
export function keptRecovery(): RecoveryDraft | undefined {
  const kept = parseJson(readTabItem(KEPT_KEY));
  return isDraft(kept) && now() < kept.codeIssuedAt + RECOVERY_CODE_TTL_MS ? kept : undefined;
}

const isDraft = (kept: unknown): kept is RecoveryDraft =>
  isRecord(kept) && typeof kept.authHash === "string" && typeof kept.codeIssuedAt === "number";

function keep(draft: RecoveryDraft): void {
  setTabItem(KEPT_KEY, JSON.stringify({ ...draft, ...UNVERIFIED, newPassword: null }));
}

/** The code has been used up, or the user has given up. */
export const forgetKeptRecovery = () => removeTabItem(KEPT_KEY);

export function recoveryDraftFrom(
  answer: RecoveryChallenge,
  email?: string,
  codeIssuedAt = now(),
): RecoveryDraft {
  const {
    authHash,
    length = EMAIL_CODE_LENGTH,
    timeout = DEFAULT_RESEND_SEC,
    delivered,
    hasPassword,
  } = answer;
  return {
    authHash,
    emailShown: email?.trim() || answer.emailPattern,
    length,
    timeout,
    delivered,
    hasPassword,
    lockedByProtection: answer.type === "auth.authorizationRecoveryRequired",
    codeIssuedAt,
    ...UNVERIFIED,
    newPassword: null,
  };
}

export const useRecoveryDraftStore = create<RecoveryDraftState>()((set, get) => {
  function patch(changes: Partial<RecoveryDraft>): void {
    const { draft } = get();
    if (draft) start({ ...draft, ...changes });
  }

  function start(draft: RecoveryDraft): void {
    keep(draft);
    set({ draft });
  }

  return {
    draft: null,
    start,
    refreshed: (timeout, delivered) => patch({ timeout, delivered, codeIssuedAt: now(), ...UNVERIFIED }),
    codeVerified: (code, pinState) => patch({ code, pinState, pinRetryAt: pinRetryAtFromState(pinState) }),
    codeExpired: () => patch({ code: null, pinState: null }),
    passwordChosen: (newPassword) => patch({ newPassword }),
    passwordForgotten() {
      if (get().draft?.newPassword !== null) patch({ newPassword: null });
    },
    pinPaused: (pinRetryAt) => patch({ pinRetryAt }),
    pinStateChanged(pinState) {
      const earlierPause = pinState.type === "accountPinNone" ? null : get().draft?.pinRetryAt;
      patch({ pinState, pinRetryAt: pinRetryAtFromState(pinState) ?? earlierPause ?? null });
    },
    clear() {
      forgetKeptRecovery();
      set({ draft: null });
    },
  };
});
