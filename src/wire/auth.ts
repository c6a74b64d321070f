/*
 * Types the calls that sign a user in, recover an account, renew a session and end it. An attempt
 * answers with an `AuthResult`, whose `type` says whether the tokens are there or another step is
 * needed. Such a step hands out an `authHash`, which the client keeps and sends back with the code
 * or the sign-up data. Renewal is separate: it takes a refresh token or a session proof and no
 * `authHash`.
 */
import type { Empty, Get, Post, WithPts } from "./method";
import type { AccountPinState, DeviceRole, FullUser, Tokens } from "./records";

export interface Authorization {
  type: "auth.authorization";
  user: FullUser;
  tokens: Tokens;
  /**
   * A refresh answers with the role again, so a stored one can be brought up to date then.
   */
  deviceRole: DeviceRole;
}

/**
 * Has no `authHash`, so the caller must hold on to the one it sent.
 */
export interface CodeResent {
  /** Seconds until another code may be asked for. */
  timeout: number;
  delivered: boolean;
}

/**
 * Without `length` the code has `EMAIL_CODE_LENGTH` digits, which is 6.
 */
export interface EmailCodeSent {
  authHash: string;
  /** Digits of the code. */
  length?: number;
  /** Seconds until another code may be asked for. */
  timeout?: number;
  /**
   * An answer can arrive with false here, so success of the call alone does not mean that a code
   * is on its way.
   */
  delivered: boolean;
}

export interface RecoveryChallenge extends EmailCodeSent {
  /**
   * A plain string here, but `AuthResult` intersects it with one literal, which lets a check of
   * `type` narrow the union.
   */
  type: string;
  emailPattern: string;
  hasPassword: boolean;
}

export type AuthResult =
  | Authorization
  | {
      type: "auth.authorizationCodeRequired";
      authHash: string;
      emailMask: string;
      accountUserName: string;
      delivered: boolean;
    }
  | (RecoveryChallenge & { type: "auth.authorizationRecoveryRequired" })
  | { type: "auth.authorizationSignUpRequired"; authHash: string; suggestedUserName: string };

/**
 * The signature covers `SESSION_PROOF_PREFIX` followed by `ts` in decimal, so for a `ts` of 1700
 * the text is "zuna-session-v1:1700". The two fields belong together: a changed `ts` needs a new
 * signature.
 */
export interface SessionProof {
  /** Milliseconds since the epoch. */
  ts: number;
  signature: string;
}

/**
 * Only providers whose credential is passed on directly. VK is not among them, as it has its own
 * pair of calls with a `state` and a code challenge.
 */
export type ExternalProvider = "yandex" | "google" | "apple";

/**
 * Also answers the PIN reset in the account calls, so a new required field here would reach those
 * too.
 */
export interface CodeAnswer {
  authHash: string;
  code: string;
}

/**
 * Goes with the two sign-up calls only. The type admits false, so the compiler does not make sure
 * that the user agreed.
 */
export interface Consents {
  acceptTerms: boolean;
  acceptPersonalData: boolean;
}

export interface AuthMethods {
  "auth.sendCode": Post<{ email: string; purpose: "signUp" }, EmailCodeSent>;
  "auth.resendCode": Post<{ authHash: string }, CodeResent>;
  "auth.cancelCode": Post<{ authHash: string }, Empty>;
  "auth.signUp": Post<
    CodeAnswer & Consents & { displayName: string; userName: string; password: string; deviceId: string },
    Authorization
  >;
  "auth.signIn": Post<{ login: string; password: string; deviceId: string }, AuthResult>;

  "auth.requestPasswordRecovery": Post<{ email: string }, RecoveryChallenge>;
  "auth.checkRecoveryPassword": Post<CodeAnswer, AccountPinState>;
  "auth.recoverPassword": Post<
    CodeAnswer & { newPassword: string; deviceId: string; pin?: string },
    Authorization
  >;
  "auth.requestRecoveryPinReset": Post<CodeAnswer, AccountPinState>;

  "auth.importExternalAuthorization": Post<
    { provider: ExternalProvider; credential: string; deviceId: string; displayName?: string },
    AuthResult
  >;
  "auth.signUpExternal": Post<
    Consents & { authHash: string; userName: string; deviceId: string },
    Authorization
  >;
  "auth.confirmExternalEmail": Post<CodeAnswer & { deviceId: string }, Authorization>;
  "auth.resendExternalCode": Post<{ authHash: string }, CodeResent>;
  "auth.exportLoginToken": Post<{ deviceId: string }, { state: string; authUrl: string; verifier: string }>;
  /** Any status but "ready" and "expired" means waiting. */
  "auth.getLoginTokenStatus": Get<{ state: string }, { status: string; error?: string; message?: string }>;
  "auth.importLoginToken": Post<{ code: string; verifier: string; deviceId: string }, AuthResult>;
  "auth.startVkAuthorization": Post<
    { platform: "ios" | "android"; deviceId: string },
    { state: string; codeChallenge: string }
  >;
  "auth.importVkAuthorization": Post<
    { state: string; code: string; vkDeviceId: string; deviceId: string },
    AuthResult
  >;

  "auth.refreshAuthorization": Post<
    { refreshToken: string; proof: SessionProof | null },
    { tokens: { accessToken: string; refreshToken?: string }; deviceRole: DeviceRole }
  >;
  "auth.refreshWebAuthorization": Post<{ proof?: SessionProof }, Empty>;
  "auth.logOut": Post<Empty, Empty>;
  "auth.resetAuthorizations": Post<Empty, WithPts>;
}
