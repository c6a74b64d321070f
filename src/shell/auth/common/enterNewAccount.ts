import { noteNoRecoveryKeyShown } from "../../../security/backup/keys/recoveryKeyStorage";
import { applyAuthorization } from "../../../session/signIn/authResult";
import type { Authorization } from "../../../wire/auth";
import { markWelcomePending } from "../../welcome/welcomeFlag";

/** Signs the user in to the account that they have just opened. */
export async function enterNewAccount(account: Authorization): Promise<void> {
  await markWelcomePending();
  await noteNoRecoveryKeyShown(account.user.user.id);
  await applyAuthorization(account);
}
