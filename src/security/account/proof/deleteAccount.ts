import { getErrorParams } from "../../../foundation/errors/apiError";
import { useAuthStore } from "../../../session/account/authStore";
import { endStay } from "../../../session/account/stay";
import type { AccountProof } from "../../../wire/accountProof";
import { accountDeletionApi } from "./proofApis";

/** It fails only when the server has refused. After that the app ends up signed out, whatever else goes wrong. */
export async function deleteAccount(proof: AccountProof): Promise<void> {
  await accountDeletionApi.deleteAccount(proof).catch(unlessAlreadyDeleted);
  useAuthStore.setState({ sessionEndReason: "account_deleted" });

  const wipe = () => useAuthStore.getState().clearAuth({ notifyServer: false, wipeData: true });
  await wipe()
    .catch((error) => {
      console.warn("[delete-account] стирание данных не удалось, повтор:", error);
      return wipe();
    })
    .catch((error) => {
      console.warn("[delete-account] повторное стирание не удалось, сессия снята в памяти:", error);
      endStay();
      useAuthStore.setState({ user: null, accessToken: null, linked: false, deviceRole: null });
    });
}

/** After a lost answer the repeated call meets a session that has ended with the account. */
function unlessAlreadyDeleted(error: unknown): void {
  if (getErrorParams(error).reason !== "account_deleted") throw error;
}
