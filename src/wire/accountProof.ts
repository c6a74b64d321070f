import type { EmailCodeSent } from "./auth";
import type { Empty, Post } from "./method";

/** Shows that the owner is acting: by the PIN where one is set, and otherwise by a mailed code. */
export interface AccountProof {
  pin?: string;
  authHash?: string;
  code?: string;
}

export interface AccountProofMethods {
  "account.requestPasswordChangeCode": Post<Empty, EmailCodeSent>;
  "account.checkPasswordChangeProof": Post<AccountProof, Empty>;
  "account.changePassword": Post<AccountProof & { newPassword: string }, Empty>;

  "account.requestDeleteAccountCode": Post<Empty, EmailCodeSent>;
  "account.checkDeleteAccountProof": Post<AccountProof, Empty>;
  "account.deleteAccount": Post<AccountProof, Empty>;
}
