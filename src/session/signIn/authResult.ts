import { updateRequired } from "../../foundation/errors/unknownVariant";
import type { Authorization, AuthResult } from "../../wire/auth";
import { useAuthStore } from "../account/authStore";
import { recoveryDraftFrom, useRecoveryDraftStore } from "./recoveryDraft";
import type { SignInNavigation } from "./signInNavigation";

/** Every kind of sign-in ends here. The navigator follows the auth store by itself. */
export function applyAuthorization({ user, tokens, deviceRole }: Authorization): Promise<void> {
  return useAuthStore.getState().setAuth(user, tokens.accessToken, tokens.refreshToken, { deviceRole });
}

/** Routes the answer to a sign-in, whether it was made with a password or through a provider. */
export async function applyExternalResponse(result: AuthResult, navigation: SignInNavigation): Promise<void> {
  switch (result.type) {
    case "auth.authorization":
      return applyAuthorization(result);
    case "auth.authorizationCodeRequired": {
      const { authHash, emailMask, accountUserName, delivered } = result;
      return navigation.navigate("ExternalLinkOtp", { authHash, emailMask, accountUserName, delivered });
    }
    case "auth.authorizationRecoveryRequired":
      useRecoveryDraftStore.getState().start(recoveryDraftFrom(result));
      return navigation.navigate("RecoveryCode", undefined);
    case "auth.authorizationSignUpRequired": {
      const { authHash, suggestedUserName } = result;
      return navigation.navigate("ExternalUsername", { authHash, suggestedUserName });
    }
    default:
      throw updateRequired(result, "auth.authResult");
  }
}
