/*
 * Maps the calls for sign-up, sign-in, password recovery and external providers to their
 * endpoints. createAuthApi takes the transport as an argument, so the same calls can run over
 * another one; authApi binds them to lastingTransport. The methods return the transport's promise
 * as it is, so failures are left to the caller. healthCheck stands apart and goes through
 * apiClient.
 */
import type { InputOf } from "../../wire/api";
import type { SessionProof } from "../../wire/auth";
import { apiClient } from "../transport/apiClient";
import { type ApiTransport, lastingTransport } from "../transport/apiTransport";

export function createAuthApi({ get, post }: ApiTransport) {
  return {
    sendCode: (email: string, purpose: "signUp" = "signUp") => post("/api/auth.sendCode", { email, purpose }),
    resendCode: (authHash: string) => post("/api/auth.resendCode", { authHash }),
    cancelCode: (authHash: string) => post("/api/auth.cancelCode", { authHash }),
    usernameAvailable: (userName: string) => get("/api/account.checkUsername", { params: { userName } }),
    signUp: (body: InputOf<"auth.signUp">) => post("/api/auth.signUp", body),
    // The login loses its outer spaces; the other fields go out as given.
    signIn: (body: InputOf<"auth.signIn">) => post("/api/auth.signIn", { ...body, login: body.login.trim() }),
    // Without a proof the body is an empty object, with no proof key at all.
    refreshWebAuthorization: (proof?: SessionProof) =>
      post("/api/auth.refreshWebAuthorization", proof ? { proof } : {}),

    requestPasswordRecovery: (email: string) =>
      post("/api/auth.requestPasswordRecovery", { email: email.trim() }),
    checkRecoveryPassword: (authHash: string, code: string) =>
      post("/api/auth.checkRecoveryPassword", { authHash, code }),
    // An empty pin becomes undefined, which JSON leaves out, so a field left blank counts as not
    // given.
    recoverPassword: (body: InputOf<"auth.recoverPassword">) =>
      post("/api/auth.recoverPassword", { ...body, pin: body.pin || undefined }),
    requestRecoveryPinReset: (authHash: string, code: string) =>
      post("/api/auth.requestRecoveryPinReset", { authHash, code }),

    // An empty displayName is left out in the same way.
    externalStart: (body: InputOf<"auth.importExternalAuthorization">) =>
      post("/api/auth.importExternalAuthorization", { ...body, displayName: body.displayName || undefined }),
    externalSignUp: (body: InputOf<"auth.signUpExternal">) => post("/api/auth.signUpExternal", body),
    externalConfirm: (body: InputOf<"auth.confirmExternalEmail">) =>
      post("/api/auth.confirmExternalEmail", body),
    externalResend: (authHash: string) => post("/api/auth.resendExternalCode", { authHash }),
  };
}

export const authApi = createAuthApi(lastingTransport);

export async function healthCheck(): Promise<void> {
  await apiClient.get("/api/health");
}
