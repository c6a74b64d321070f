import { create } from "../../../platform/store";
import type { EmailCodeSent } from "../../../wire/auth";
import type { LegalConsent } from "../legal/consent";
import type { SignUpDetails } from "./signUpRules";

/** A sign-up that waits for its code. It holds the password, so it lives in memory only. */
export interface SignUpDraft extends SignUpDetails, EmailCodeSent {
  consent: LegalConsent;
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
  start: (draft) => set({ draft }),
  refreshed(timeout, delivered) {
    const { draft } = get();
    if (draft) set({ draft: { ...draft, timeout, delivered } });
  },
  clear: () => set({ draft: undefined }),
}));
