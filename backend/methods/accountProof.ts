import type { AccountProofMethods } from "../../src/wire/accountProof";
import { deleteAccount } from "../accounts/deletion";
import { hashNewPassword, replacePassword } from "../accounts/passwords";
import {
  checkProof,
  requireCredentialsRight,
  requirePrimary,
  sendProofCode,
  spendProof,
} from "../accounts/proofs";
import { longText, nothing, object, optional, text } from "../core/checks";
import type { Service } from "./method";

const PROOF = { pin: optional(text), authHash: optional(text), code: optional(text) };

export const accountProofMethods: Service<keyof AccountProofMethods> = {
  "account.requestPasswordChangeCode": {
    verb: "POST",
    input: nothing,
    run(caller) {
      requireCredentialsRight(caller);
      return sendProofCode(caller, "passwordChange");
    },
  },
  "account.checkPasswordChangeProof": {
    verb: "POST",
    input: object(PROOF),
    async run(caller, proof) {
      requireCredentialsRight(caller);
      await checkProof(caller, proof, "passwordChange");
      return {};
    },
  },
  "account.changePassword": {
    verb: "POST",
    input: object({ ...PROOF, newPassword: longText }),
    async run(caller, { newPassword, ...proof }) {
      requireCredentialsRight(caller);
      // This comes first, so that a password that is refused does not use the code up.
      const password = await hashNewPassword(caller.backend, newPassword);
      await spendProof(caller, proof, "passwordChange");
      replacePassword(caller.backend, caller.account, password);
      return {};
    },
  },

  "account.requestDeleteAccountCode": {
    verb: "POST",
    input: nothing,
    run(caller) {
      requirePrimary(caller);
      return sendProofCode(caller, "accountDeletion");
    },
  },
  "account.checkDeleteAccountProof": {
    verb: "POST",
    input: object(PROOF),
    async run(caller, proof) {
      requirePrimary(caller);
      await checkProof(caller, proof, "accountDeletion");
      return {};
    },
  },
  "account.deleteAccount": {
    verb: "POST",
    input: object(PROOF),
    async run(caller, proof) {
      requirePrimary(caller);
      await spendProof(caller, proof, "accountDeletion");
      await deleteAccount(caller);
      return {};
    },
  },
};
