import { isRecord, parseJson } from "../../../foundation/json";
import { now } from "../../../platform/clock";
import { create } from "../../../platform/store";
import { readTabItem, removeTabItem, setTabItem } from "../../../platform/tabMemory";
import { useAppConfigStore } from "../../../session/config/appConfigStore";
import type { EmailCodeSent } from "../../../wire/auth";
import type { LegalConsent } from "../legal/consent";
import type { SignUpDetails } from "./signUpRules";

/** A sign-up that waits for its code. */
export interface SignUpDraft extends SignUpDetails, EmailCodeSent {
  consent: LegalConsent;
  /** When the last code was mailed. */
  mailedAt: number;
}

type KeptSignUp = Omit<SignUpDraft, "password">;

const KEPT_KEY = "signUp.draft";

/** A phone may reload the page while its user is in the mail app. The password lives in memory only. */
export function keptSignUp(): KeptSignUp | undefined {
  const kept = parseJson(readTabItem(KEPT_KEY));
  return isKept(kept) ? kept : undefined;
}

const isKept = (kept: unknown): kept is KeptSignUp =>
  isRecord(kept) && typeof kept.authHash === "string" && typeof kept.mailedAt === "number";

/** The sign-up whose code this address can still type in. Another code would void that one. */
export function waitingSignUp(email: string): KeptSignUp | undefined {
  const kept = keptSignUp();
  const lifeMs = useAppConfigStore.getState().config.otpTtlSec * 1000;
  return kept?.email === email && now() < kept.mailedAt + lifeMs ? kept : undefined;
}

interface SignUpDraftState {
  draft: SignUpDraft | undefined;
  start(draft: SignUpDraft): void;
  /** A new code was sent. */
  refreshed(timeout: number, delivered: boolean): void;
  clear(): void;
}

export const useSignUpDraftStore = create<SignUpDraftState>()((set, get) => ({
  draft: undefined,
  start(draft) {
    const { password: _, ...kept } = draft;
    setTabItem(KEPT_KEY, JSON.stringify(kept));
    set({ draft });
  },
  refreshed(timeout, delivered) {
    const { draft, start } = get();
    if (draft) start({ ...draft, timeout, delivered, mailedAt: now() });
  },
  clear() {
    removeTabItem(KEPT_KEY);
    set({ draft: undefined });
  },
}));
