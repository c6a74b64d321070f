/*
 * Signs users in with an identity from another service. `signInExternally` goes one of three ways:
 * a known identity signs in, one with the address of an existing account needs a mailed code, and
 * any other has to sign up. The last two ways leave an entry under an `authHash`, which
 * `linkIdentity` or `signUpExternally` takes up in a later call. Both of these record the
 * identity, so that the first way is open the next time.
 */
import { randomInt } from "node:crypto";
import type { InputOf } from "../../src/wire/api";
import type { Authorization, AuthResult } from "../../src/wire/auth";
import { plainName } from "../../src/wire/names";
import { PROFILE_NAME_MAX_LENGTH } from "../../src/wire/profile";
import type { Backend } from "../backend";
import { refuse } from "../core/refusal";
import { randomToken } from "../core/secrets";
import { findUnexpired, HOUR_MS } from "../core/time";
import { type Applicant, signIn } from "../sessions/lifecycle";
import type { ExternalIdentity } from "../state/state";
import {
  createAccount,
  findByEmail,
  findByIdentity,
  isUserNameAvailable,
  parseEmail,
  requireOpenRegistration,
} from "./accounts";
import { checkCode, closeChallenge, maskEmail, sendCode } from "./codes";

/**
 * How long an identity waits for its user to finish the sign-up; after that its hash is refused.
 */
const SIGN_UP_LIFE_MS = HOUR_MS;
/** Leaves room in a user name for the digits that make it unique. */
const SUGGESTION_STEM_LENGTH = 24;

/**
 * No real provider is asked: the credential is taken as the user's name there, and as their e-mail address
 * too when it looks like one.
 */
export function identify(provider: string, credential: string, displayName?: string): ExternalIdentity {
  const login = credential.trim() || refuse("EXTERNAL_TOKEN_INVALID");
  const email = parseEmail(login) ?? null;
  const given = plainName(displayName ?? "").trim();
  const name = given || (email ? login.slice(0, login.indexOf("@")) : login);
  // An address enters the key in lower case, so two writings of it make one identity. Any other
  // login keeps its case.
  return { key: `${provider}:${email ?? login}`, name: name.slice(0, PROFILE_NAME_MAX_LENGTH), email };
}

/**
 * The provider is what stands before the first colon of the key, so its name must not contain one;
 * a colon in the login does no harm.
 */
const entryBy = (identityKey: string) =>
  ({ type: "entryExternal", provider: identityKey.slice(0, identityKey.indexOf(":")) }) as const;

function suggestUserName(backend: Backend, name: string): string {
  // `\W` drops all but Latin letters, digits and underscores, so a name written in Cyrillic leaves
  // nothing and becomes `user`.
  const stem = name.replace(/\W/g, "").slice(0, SUGGESTION_STEM_LENGTH).toLowerCase() || "user";
  let suggestion = stem;
  // Digits are added to the stem, not to the last attempt, so the name does not grow from round to
  // round. A stem that breaks the pattern takes this way too.
  while (!isUserNameAvailable(backend, suggestion)) suggestion = `${stem}${randomInt(1000, 1000000)}`;
  return suggestion;
}

export function signInExternally(
  backend: Backend,
  identity: ExternalIdentity,
  applicant: Applicant,
): AuthResult {
  const known = findByIdentity(backend, identity.key);
  if (known) return signIn(backend, known, applicant, entryBy(identity.key));

  const { email } = identity;
  const owner = email && findByEmail(backend, email);
  if (owner) {
    // The code goes to the owner's address, so the credential alone does not open the account. The
    // challenge carries the identity key, and the client need not be asked for it again.
    const { authHash, delivered } = sendCode(backend, {
      purpose: "externalLink",
      email,
      identityKey: identity.key,
    });
    const account = { emailMask: maskEmail(email), accountUserName: owner.userName };
    return { type: "auth.authorizationCodeRequired", authHash, delivered, ...account };
  }

  requireOpenRegistration(backend);
  const authHash = randomToken();
  backend.state.externalSignUps.set(authHash, { ...identity, expiresAt: backend.now() + SIGN_UP_LIFE_MS });
  const suggestedUserName = suggestUserName(backend, identity.name);
  return { type: "auth.authorizationSignUpRequired", authHash, suggestedUserName };
}

export function signUpExternally(
  backend: Backend,
  input: InputOf<"auth.signUpExternal"> & Applicant,
): Authorization {
  const { externalSignUps, identities } = backend.state;
  const identity =
    findUnexpired(externalSignUps, input.authHash, backend.now()) ?? refuse("AUTH_HASH_INVALID");
  // Two sign-ups may have been started for one identity, each with its own hash. Without this
  // check the later one could make a second account and take the identity over.
  if (identities.has(identity.key)) refuse("EXTERNAL_ACCOUNT_LINKED");

  const profile = { userName: input.userName, displayName: identity.name, email: identity.email };
  const account = createAccount(backend, profile, input);
  // Comes after `createAccount`, which may refuse the name: the hash then stays good for another
  // try.
  externalSignUps.delete(input.authHash);
  identities.set(identity.key, account.id);
  return signIn(backend, account, input, entryBy(identity.key));
}

export function linkIdentity(
  backend: Backend,
  input: InputOf<"auth.confirmExternalEmail"> & Applicant,
): Authorization {
  const { email, identityKey } = checkCode(backend, input, "externalLink");
  const account = findByEmail(backend, email);
  if (!account || !identityKey) refuse("AUTH_HASH_INVALID");

  // Signing in goes first. If it refuses, the code is not spent and the identity is not linked.
  const authorization = signIn(backend, account, input, entryBy(identityKey));
  closeChallenge(backend, input.authHash);
  backend.state.identities.set(identityKey, account.id);
  return authorization;
}
