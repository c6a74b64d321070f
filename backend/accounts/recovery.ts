/*
 * Lets a user who has lost the password set a new one with a code sent to the account's mailbox.
 * `startRecovery` sends the code, and `recoverPassword` takes it along with the new password, and
 * the PIN if there is one, then signs the phone in. The code is checked before the slow hashes and
 * again after them, and it is closed only when nothing more can refuse the change of the password.
 */
import type { InputOf } from "../../src/wire/api";
import type { Authorization, CodeAnswer, RecoveryChallenge } from "../../src/wire/auth";
import type { Backend } from "../backend";
import { countTry } from "../core/flood";
import { refuse } from "../core/refusal";
import { countRequest } from "../primarySwitch/requests";
import { type Applicant, signIn } from "../sessions/lifecycle";
import type { Account } from "../state/account";
import { findByEmail, ownTries, parseEmail, requireNoBan } from "./accounts";
import { checkCode, closeChallenge, maskEmail, sendCode } from "./codes";
import { hashNewPassword, replacePassword } from "./passwords";
import { currentPin, verifyPin } from "./pin";

export function startRecovery(
  backend: Backend,
  typedEmail: string,
  fingerprint: string | undefined,
): RecoveryChallenge {
  const email = parseEmail(typedEmail) ?? refuse("INPUT_INVALID");
  const account = findByEmail(backend, email) ?? refuse("USER_NOT_FOUND");
  const countedFor = ownTries(account, fingerprint);
  // Where `ownTries` gives a key for this phone, its requests count under that key; all others
  // share the count under the account's id.
  countTry(backend, "recovery", countedFor ?? account.id);
  return {
    ...sendCode(backend, { purpose: "recovery", email, countedFor }),
    type: "auth.passwordRecovery",
    emailPattern: maskEmail(email),
    hasPassword: account.password !== undefined,
  };
}

/** The account whose recovery code this is. */
export const recoveringAccount = (backend: Backend, answer: CodeAnswer): Account =>
  findByEmail(backend, checkCode(backend, answer, "recovery").email) ?? refuse("AUTH_HASH_INVALID");

export async function recoverPassword(
  backend: Backend,
  input: InputOf<"auth.recoverPassword"> & Applicant,
): Promise<Authorization> {
  const account = recoveringAccount(backend, input);
  requireNoBan(backend, account);
  const password = await hashNewPassword(backend, input.newPassword);
  // A PIN sent for an account that has none is refused as not set, not ignored. Wrong PINs count
  // as a newcomer's, so they do not pause the owner's own tries.
  if (currentPin(backend, account) || input.pin !== undefined)
    await verifyPin(backend, account, input.pin, "newcomer");

  // Another request may have used the code up while the hashes were computed.
  checkCode(backend, input, "recovery");
  // Apart from the sign-ins, or a thief who knows the old password would close this way too.
  countRequest(backend, account, `recovery:${account.id}`);
  // Nothing is awaited between the second check and the new password, so two requests cannot both
  // spend one code.
  closeChallenge(backend, input.authHash);
  replacePassword(backend, account, password);
  return signIn(backend, account, input, { type: "entryRecovery" });
}
