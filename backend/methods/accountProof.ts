/*
 * Lets a caller change the password or delete the account against a proof, which is a PIN or a
 * mailed code. Both follow the same steps: ask for a code, check the proof, then act. The last
 * step spends the proof itself and does not depend on an earlier check.
 */
import type { AccountProof, AccountProofMethods } from "../../src/wire/accountProof";
import { deleteAccount } from "../accounts/deletion";
import { hashNewPassword, isInForceBy, replacePassword } from "../accounts/passwords";
import { checkProof, type ProofPurpose, requireRightTo, sendProofCode, spendProof } from "../accounts/proofs";
import type { Caller } from "../backend";
import { longText, nothing, object, optional, text } from "../core/checks";
import type { Service } from "./method";

/**
 * All three are optional, so a request without any proof passes the input check and is left to the
 * proof functions to judge.
 */
const PROOF = { pin: optional(text), authHash: optional(text), code: optional(text) };

const codeRequest = (purpose: ProofPurpose) => ({
  verb: "POST" as const,
  input: nothing,
  run(caller: Caller) {
    requireRightTo(caller, purpose);
    return sendProofCode(caller, purpose);
  },
});

/**
 * Tells the client whether a proof would do before it goes on. Nothing is carried over, so the
 * proof has to be sent again with the actual change.
 */
const proofCheck = (purpose: ProofPurpose) => ({
  verb: "POST" as const,
  input: object(PROOF),
  async run(caller: Caller, proof: AccountProof) {
    requireRightTo(caller, purpose);
    await checkProof(caller, proof, purpose);
    return {};
  },
});

export const accountProofMethods: Service<keyof AccountProofMethods> = {
  "account.requestPasswordChangeCode": codeRequest("passwordChange"),
  "account.checkPasswordChangeProof": proofCheck("passwordChange"),
  "account.changePassword": {
    verb: "POST",
    input: object({ ...PROOF, newPassword: longText }),
    async run(caller, { newPassword, ...proof }) {
      requireRightTo(caller, "passwordChange");
      // This comes first, so that a password that is refused does not use the code up.
      const password = await hashNewPassword(caller.backend, newPassword);
      // A phone that missed the answer may send the same change again, with a code that is spent
      // by now. It gets the same success instead of a refusal.
      if (await isInForceBy(caller.account, proof.code, newPassword)) return {};
      await spendProof(caller, proof, "passwordChange");
      // The code is handed over too, so that a repeat can be recognised by it above.
      replacePassword(caller.backend, caller.account, password, proof.code);
      return {};
    },
  },

  "account.requestDeleteAccountCode": codeRequest("accountDeletion"),
  "account.checkDeleteAccountProof": proofCheck("accountDeletion"),
  "account.deleteAccount": {
    verb: "POST",
    input: object(PROOF),
    async run(caller, proof) {
      requireRightTo(caller, "accountDeletion");
      await spendProof(caller, proof, "accountDeletion");
      // Comes after the proof is spent, so a wrong one leaves the account untouched.
      await deleteAccount(caller);
      return {};
    },
  },
};
