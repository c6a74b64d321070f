import { isRecord, parseJson } from "../../../foundation/json";
import { create } from "../../../platform/store";
import { readTabItem, removeTabItem, setTabItem } from "../../../platform/tabMemory";
import type { EmailCodeSent } from "../../../wire/auth";
import type { LegalConsent } from "../legal/consent";
import type { SignUpDetails } from "./signUpRules";

/** A sign-up that waits for its code. It holds the password, so it lives in memory only. */
export interface SignUpDraft extends SignUpDetails, EmailCodeSent {
  consent: LegalConsent;
}

/** The form as it was sent, but for the password. A phone may reload the page while its user is in the mail app. */
type KeptForm = Omit<SignUpDetails, "password"> & { consent: LegalConsent };

const FORM_KEY = "signUp.form";
const CODE_KEY = "signUp.code";

/** The code that was mailed to this address before the page was loaded anew. */
export function keptCode(email: string): EmailCodeSent | undefined {
  const sent = parseJson(readTabItem(CODE_KEY));
  if (!isRecord(sent) || sent.email !== email) return undefined;
  const length = typeof sent.length === "number" ? sent.length : undefined;
  return { authHash: String(sent.authHash), length, delivered: sent.delivered === true };
}

export function keptForm(): KeptForm | undefined {
  const form = parseJson(readTabItem(FORM_KEY));
  if (!isRecord(form) || !isRecord(form.consent)) return undefined;
  const { displayName, userName, email, consent } = form;
  return {
    displayName: String(displayName),
    userName: String(userName),
    email: String(email),
    consent: { terms: consent.terms === true, personalData: consent.personalData === true },
  };
}

function keep({ displayName, userName, email, consent, authHash, length, delivered }: SignUpDraft): void {
  const form: KeptForm = { displayName, userName, email, consent };
  setTabItem(FORM_KEY, JSON.stringify(form));
  setTabItem(CODE_KEY, JSON.stringify({ email, authHash, length, delivered }));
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
    keep(draft);
    set({ draft });
  },
  refreshed(timeout, delivered) {
    const { draft } = get();
    if (draft) set({ draft: { ...draft, timeout, delivered } });
  },
  clear() {
    removeTabItem(FORM_KEY);
    removeTabItem(CODE_KEY);
    set({ draft: undefined });
  },
}));
