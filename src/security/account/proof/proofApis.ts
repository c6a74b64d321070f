import { type ApiTransport, apiTransport, lastingTransport } from "../../../session/transport/apiTransport";
import { untilAnswered } from "../../../session/transport/untilAnswered";
import type { AccountProof } from "../../../wire/accountProof";

export function createAccountPasswordApi({ post }: ApiTransport) {
  return {
    requestCode: () => post("/api/account.requestPasswordChangeCode", {}),
    checkProof: (proof: AccountProof) => post("/api/account.checkPasswordChangeProof", proof),
    change: (body: AccountProof & { newPassword: string }) =>
      untilAnswered(() => post("/api/account.changePassword", body)),
  };
}

export function createAccountDeletionApi({ post }: ApiTransport) {
  return {
    requestCode: () => post("/api/account.requestDeleteAccountCode", {}),
    checkProof: (proof: AccountProof) => post("/api/account.checkDeleteAccountProof", proof),
    deleteAccount: (proof: AccountProof) => untilAnswered(() => post("/api/account.deleteAccount", proof)),
  };
}

export const accountPasswordApi = createAccountPasswordApi(apiTransport);
export const accountDeletionApi = createAccountDeletionApi(lastingTransport);
