/*
 * Binds the server calls for a change of password and for a deletion of the account to a
 * transport. Each group can request a mailed code, check a proof on its own, and then do the work
 * in a last call that carries the proof again.
 */
import { type ApiTransport, apiTransport, lastingTransport } from "../../../session/transport/apiTransport";
import type { AccountProof } from "../../../wire/accountProof";

export function createAccountPasswordApi({ post, postUntilAnswered }: ApiTransport) {
  return {
    requestCode: () => post("/api/account.requestPasswordChangeCode", {}),
    checkProof: (proof: AccountProof) => post("/api/account.checkPasswordChangeProof", proof),
    change: (body: AccountProof & { newPassword: string }) =>
      postUntilAnswered("/api/account.changePassword", body),
  };
}

export function createAccountDeletionApi({ post, postUntilAnswered }: ApiTransport) {
  return {
    requestCode: () => post("/api/account.requestDeleteAccountCode", {}),
    checkProof: (proof: AccountProof) => post("/api/account.checkDeleteAccountProof", proof),
    // deleteAccount.ts counts a failure with the reason "account_deleted" as success.
    deleteAccount: (proof: AccountProof) => postUntilAnswered("/api/account.deleteAccount", proof),
  };
}

export const accountPasswordApi = createAccountPasswordApi(apiTransport);
export const accountDeletionApi = createAccountDeletionApi(lastingTransport);
