/*
 * Serves the ways into an account and out of it: sign-up, sign-in by password, recovery, outside
 * providers, refreshing and logging out. Most entries are open, so they get no account from the
 * caller and have to find it from a code, a password or a provider's answer. The steps of a flow
 * are separate requests, held together by an authHash or a visit's state that the client sends
 * back. The device id and fingerprint are handed on to whatever signs the device in.
 */
import type { AuthMethods } from "../../src/wire/auth";
import { PROFILE_NAME_MAX_LENGTH } from "../../src/wire/profile";
import { createAccount, findByEmail, parseEmail, requireOpenRegistration } from "../accounts/accounts";
import { checkCode, closeChallenge, resendCode, sendCode } from "../accounts/codes";
import { identify, linkIdentity, signInExternally, signUpExternally } from "../accounts/externalSignIn";
import { findByPassword, hashNewPassword } from "../accounts/passwords";
import { pinState, schedulePinReset } from "../accounts/pin";
import { findVisit, returnFromBrowser, returnFromVk, startVisit } from "../accounts/providerVisits";
import { recoveringAccount, recoverPassword, startRecovery } from "../accounts/recovery";
import {
  flag,
  id,
  integer,
  longText,
  name,
  nothing,
  nullable,
  object,
  oneOf,
  optional,
  text,
} from "../core/checks";
import { refuse } from "../core/refusal";
import { signedInDevices } from "../sessions/devices";
import { logOut, maySignOut, signIn, signOutOther } from "../sessions/lifecycle";
import { refresh } from "../sessions/refresh";
import { withPts } from "../updates/log";
import type { Served } from "./empty";

/**
 * For requests that come before there is a session. The entries without it run for a caller who is
 * known already.
 */
const openPost = { verb: "POST", access: "open" } as const;

/**
 * The hash names the challenge and the code answers it, so the two are asked for together.
 */
const codeAnswer = { authHash: id, code: text };
const consents = { acceptTerms: flag, acceptPersonalData: flag };

export const authMethods: Served<AuthMethods> = {
  "auth.sendCode": {
    ...openPost,
    input: object({ email: text, purpose: oneOf("signUp") }),
    run({ backend }, input) {
      // A closed registration is reported before the address is looked at, and a code goes out
      // only to an address that parses and belongs to no account yet.
      requireOpenRegistration(backend);
      const email = parseEmail(input.email) ?? refuse("EMAIL_INVALID");
      if (findByEmail(backend, email)) refuse("EMAIL_OCCUPIED");
      return sendCode(backend, { purpose: input.purpose, email });
    },
  },
  "auth.resendCode": {
    ...openPost,
    input: object({ authHash: id }),
    // The list names the purposes that may be resent here. Codes for linking an outside account
    // have a method of their own below.
    run: ({ backend }, { authHash }) => resendCode(backend, authHash, ["signUp", "recovery"]),
  },
  "auth.cancelCode": {
    ...openPost,
    input: object({ authHash: id }),
    run({ backend }, { authHash }) {
      closeChallenge(backend, authHash);
      return {};
    },
  },
  "auth.signUp": {
    ...openPost,
    input: object({
      ...codeAnswer,
      ...consents,
      displayName: name(PROFILE_NAME_MAX_LENGTH),
      userName: text,
      password: longText,
      deviceId: id,
    }),
    async run({ backend, fingerprint }, input) {
      // The address comes from the challenge and not from the input, so an account can only be
      // made for the address that got the code.
      const { email } = checkCode(backend, input, "signUp");
      const password = await hashNewPassword(backend, input.password);
      const { userName, displayName } = input;
      const account = createAccount(backend, { userName, displayName, email, password }, input);
      // Closed only once the account exists. If the user name is refused, the client can try
      // another with the same code.
      closeChallenge(backend, input.authHash);
      return signIn(backend, account, { ...input, fingerprint }, { type: "entryPassword" });
    },
  },
  "auth.signIn": {
    ...openPost,
    input: object({ login: text, password: longText, deviceId: id }),
    async run({ backend, fingerprint }, input) {
      const { password, deviceId } = input;
      // Blanks around the login are dropped, as keyboards like to add them. The password is taken
      // exactly as it was sent.
      const login = input.login.trim();
      const account = await findByPassword(backend, { login, password, fingerprint });
      return signIn(backend, account, { deviceId, fingerprint }, { type: "entryPassword" });
    },
  },

  "auth.requestPasswordRecovery": {
    ...openPost,
    input: object({ email: text }),
    run: ({ backend, fingerprint }, { email }) => startRecovery(backend, email, fingerprint),
  },
  "auth.checkRecoveryPassword": {
    ...openPost,
    input: object(codeAnswer),
    // The code has to be right before anything about the PIN is told. It stays open, as
    // recoverPassword needs it again.
    run: ({ backend }, answer) => pinState(backend, recoveringAccount(backend, answer), "newcomer"),
  },
  "auth.recoverPassword": {
    ...openPost,
    input: object({ ...codeAnswer, newPassword: longText, deviceId: id, pin: optional(text) }),
    run: ({ backend, fingerprint }, input) => recoverPassword(backend, { ...input, fingerprint }),
  },
  "auth.requestRecoveryPinReset": {
    ...openPost,
    input: object(codeAnswer),
    // For somebody who has the code but not the PIN. The account is found through the code here,
    // since nobody is signed in.
    run: ({ backend }, answer) => schedulePinReset(backend, recoveringAccount(backend, answer)),
  },

  "auth.importExternalAuthorization": {
    ...openPost,
    input: object({
      provider: oneOf("yandex", "google", "apple"),
      credential: text,
      deviceId: id,
      displayName: optional(text),
    }),
    run: ({ backend, fingerprint }, { provider, credential, displayName, deviceId }) =>
      signInExternally(backend, identify(provider, credential, displayName), { deviceId, fingerprint }),
  },
  "auth.signUpExternal": {
    ...openPost,
    input: object({ ...consents, authHash: id, userName: text, deviceId: id }),
    run: ({ backend, fingerprint }, input) => signUpExternally(backend, { ...input, fingerprint }),
  },
  "auth.confirmExternalEmail": {
    ...openPost,
    input: object({ ...codeAnswer, deviceId: id }),
    run: ({ backend, fingerprint }, input) => linkIdentity(backend, { ...input, fingerprint }),
  },
  "auth.resendExternalCode": {
    ...openPost,
    input: object({ authHash: id }),
    run: ({ backend }, { authHash }) => resendCode(backend, authHash, ["externalLink"]),
  },
  "auth.exportLoginToken": {
    ...openPost,
    input: object({ deviceId: id }),
    run({ backend, origin }, { deviceId }) {
      const { state, verifier } = startVisit(backend, "google", deviceId);
      // The address carries the state alone, while the verifier goes back to the app. Importing
      // the result asks for the verifier, so knowing the address that was opened in the browser is
      // not enough.
      return { state, verifier, authUrl: `${origin}/web-auth?state=${state}` };
    },
  },
  "auth.getLoginTokenStatus": {
    verb: "GET",
    access: "open",
    input: object({ state: id }),
    run({ backend }, { state }) {
      const visit = findVisit(backend, "google", state);
      // A state that was never given out looks the same as one that has run out.
      if (!visit) return { status: "expired" };
      // The app asks this again and again while the browser is open. It learns that there is an
      // outcome, and has to fetch it with importLoginToken.
      return { status: visit.outcome ? "ready" : "waiting" };
    },
  },
  "auth.importLoginToken": {
    ...openPost,
    input: object({ code: id, verifier: id, deviceId: id }),
    run: ({ backend, fingerprint }, input) =>
      signInExternally(backend, returnFromBrowser(backend, input), { ...input, fingerprint }),
  },
  "auth.startVkAuthorization": {
    ...openPost,
    input: object({ platform: oneOf("ios", "android"), deviceId: id }),
    run({ backend }, { deviceId }) {
      // Unlike the browser visit, this one gives the app the challenge and not the verifier, and
      // the import asks for none.
      const { state, codeChallenge } = startVisit(backend, "vk", deviceId);
      return { state, codeChallenge };
    },
  },
  "auth.importVkAuthorization": {
    ...openPost,
    input: object({ state: id, code: text, vkDeviceId: text, deviceId: id }),
    run: ({ backend, fingerprint }, input) =>
      signInExternally(backend, returnFromVk(backend, input), { ...input, fingerprint }),
  },

  "auth.refreshAuthorization": {
    ...openPost,
    input: object({ refreshToken: text, proof: nullable(object({ ts: integer, signature: text })) }),
    run: ({ backend }, input) => refresh(backend, input),
  },
  "auth.logOut": {
    verb: "POST",
    access: "pending",
    input: nothing,
    run(caller) {
      // Signs out the calling device itself; the others are left to resetAuthorizations.
      logOut(caller);
      return {};
    },
  },
  "auth.resetAuthorizations": {
    verb: "POST",
    input: nothing,
    run(caller) {
      // The list is complete before the first device is signed out, so the sign-outs cannot
      // disturb the walk. Devices that the caller may not sign out are passed over without a
      // refusal, and the calling one stays.
      const others = signedInDevices(caller.account).filter(
        (device) => device !== caller.device && maySignOut(caller, device),
      );
      for (const device of others) signOutOther(caller, device);
      return withPts(caller);
    },
  },
};
