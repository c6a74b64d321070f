/*
 * Decides which phone checks are on offer and which account holds a number. `state.phoneNumbers`
 * maps a number to its owner's id and has to change together with `account.phoneNumber`, as it
 * does in linking and erasing. `requireFreeNumber` tests a number ahead of time, and
 * `linkPhoneNumber` tests it again, because another account may take it in between.
 */
import { METHOD_ORDER, type PhoneMethod } from "../../src/wire/phoneCheck";
import { appConfig } from "../accounts/configuration";
import type { Backend } from "../backend";
import { matchAround } from "../contacts/phoneBook";
import { isRecord, text, where } from "../core/checks";
import { countTry } from "../core/flood";
import { refuse } from "../core/refusal";
import type { Account } from "../state/account";

/**
 * Six to eighteen digits after the plus, the first not zero: "+79161234567" passes, and the same
 * number with spaces does not.
 */
export const e164 = where(text, (value) => /^\+[1-9]\d{5,17}$/.test(value));

export function offeredPhoneMethods(backend: Backend): PhoneMethod[] {
  const { features } = appConfig(backend);
  const configured = isRecord(features) ? features.phoneVerificationMethods : undefined;
  // Filtering the fixed list keeps its order and drops unknown or repeated names. A setting that
  // is not an array offers nothing.
  return METHOD_ORDER.filter((method) => Array.isArray(configured) && configured.includes(method));
}

export function requirePhoneChecks(backend: Backend): void {
  if (offeredPhoneMethods(backend).length === 0) refuse("PHONE_VERIFICATION_DISABLED");
}

/** Refuses a number that the account could not take. Every question counts, or all numbers could be gone through. */
export function requireFreeNumber(backend: Backend, account: Account, phoneNumber: string): void {
  requirePhoneChecks(backend);
  if (account.phoneNumber === phoneNumber) refuse("PHONE_ALREADY_LINKED");
  // Counted before the lookup, so that a refusal as occupied uses up a try as well.
  countTry(backend, "phoneNumber", account.id);
  if (backend.state.phoneNumbers.has(phoneNumber)) refuse("PHONE_OCCUPIED");
}

export function linkPhoneNumber(backend: Backend, account: Account, phoneNumber: string): void {
  const { state } = backend;
  // A number without an owner passes, and so does one that is already this account's.
  if ((state.phoneNumbers.get(phoneNumber) ?? account.id) !== account.id) refuse("PHONE_OCCUPIED");
  // This must precede the `set`: when the same number is linked again, a later delete would remove
  // the new entry.
  if (account.phoneNumber) state.phoneNumbers.delete(account.phoneNumber);
  state.phoneNumbers.set(phoneNumber, account.id);
  matchAround(backend, account, () => {
    account.phoneNumber = phoneNumber;
    // With both fields cleared, the new number vouches at once and no former one stands in for it.
    account.phoneNumberVouchesFrom = undefined;
    account.formerPhoneNumber = undefined;
  });
}

/** Whoever holds this number may let a new phone in. */
export const vouchingNumber = (
  { now }: Backend,
  { phoneNumber, phoneNumberVouchesFrom = 0, formerPhoneNumber }: Account,
): string | undefined => (phoneNumberVouchesFrom <= now() ? phoneNumber : formerPhoneNumber);

export function erasePhoneNumber({ state }: Backend, account: Account): void {
  if (account.phoneNumber) state.phoneNumbers.delete(account.phoneNumber);
  account.phoneNumber = undefined;
  account.formerPhoneNumber = undefined;
  for (const [key, { userId }] of state.phoneChallenges) {
    // Challenges of every device and purpose go, so a code still on its way can no longer be used.
    if (userId === account.id) state.phoneChallenges.delete(key);
  }
}
