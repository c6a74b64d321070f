// This folder checks that a phone number is the user's: by a code that is texted to it, or by a call that comes
// from it. Nothing is texted or dialled here. The log shows the code, and the operator's page places the call.

import { randomInt } from "node:crypto";
import type { PhoneMethod, SentCode } from "../../src/wire/phoneCheck";
import { deliverCode } from "../accounts/codes";
import { CODE_LIFE_MS } from "../accounts/configuration";
import type { Backend, Caller } from "../backend";
import { countTry } from "../core/flood";
import { refuse } from "../core/refusal";
import { digest, randomToken, sameSecret } from "../core/secrets";
import { DAY_MS, findUnexpired, iso, MINUTE_MS, SECOND_MS } from "../core/time";
import type { Account } from "../state/account";
import type { PhoneChallenge, PhonePurpose, PhoneSubject } from "../state/phoneCheck";

const CODE_LENGTH = 6;
const CODE_ATTEMPTS = 5;
const LIFE_MS: Record<PhoneMethod, number> = { sms: CODE_LIFE_MS, incomingCall: 5 * MINUTE_MS };
/** No telephone network gives out numbers that begin with zeros. */
const CALL_PHONE = "+70001234567";

/** A new challenge voids the earlier ones of the same device and purpose. */
export function startPhoneChallenge(
  backend: Backend,
  { method, ...subject }: PhoneSubject & { method: PhoneMethod },
): SentCode {
  const { purpose, userId, deviceId, phoneNumber } = subject;
  const { phoneChallenges } = backend.state;
  countTry(backend, "phoneCheck", `${userId}:${purpose}:${method}`);
  // A code can be guessed, and this one is worth the whole account.
  if (purpose === "primarySwitch" && method === "sms") countTry(backend, "switchCode", userId);
  for (const [key, old] of phoneChallenges) {
    if (old.userId === userId && old.deviceId === deviceId && old.purpose === purpose)
      phoneChallenges.delete(key);
  }

  const now = backend.now();
  const authHash = randomToken();
  const timeout = LIFE_MS[method] / SECOND_MS;
  const challenge = { ...subject, validUntil: now + LIFE_MS[method], expiresAt: now + DAY_MS };
  if (method === "incomingCall") {
    phoneChallenges.set(authHash, { ...challenge, call: { hasArrived: false } });
    backend.log(`awaiting a call from ${phoneNumber}, purpose ${purpose}`);
    return { authHash, timeout, codeType: { type: "sentCodeTypeIncomingCall", callPhone: CALL_PHONE } };
  }
  const code = String(randomInt(10 ** CODE_LENGTH)).padStart(CODE_LENGTH, "0");
  phoneChallenges.set(authHash, {
    ...challenge,
    sms: { codeDigest: digest(code), attemptsLeft: CODE_ATTEMPTS },
  });
  deliverCode(backend, { to: phoneNumber, purpose, code, authHash, at: iso(now) });
  return { authHash, timeout, codeType: { type: "sentCodeTypeSms", length: CODE_LENGTH } };
}

export function phoneChallengeOf(
  { backend, account, device }: Caller,
  authHash: string,
  purpose: PhonePurpose,
): PhoneChallenge {
  const challenge = findUnexpired(backend.state.phoneChallenges, authHash, backend.now());
  const isOwn = challenge?.userId === account.id && challenge.deviceId === device.id;
  return isOwn && challenge.purpose === purpose ? challenge : refuse("AUTH_HASH_INVALID");
}

/** A right code stays good until `closePhoneChallenge`. */
export function checkSmsCode({ now }: Backend, { sms, validUntil }: PhoneChallenge, code: string): void {
  if (!sms) refuse("AUTH_HASH_INVALID");
  if (sms.attemptsLeft === 0) refuse("CODE_ATTEMPTS_EXCEEDED");
  if (now() >= validUntil) refuse("CODE_EXPIRED");
  if (sameSecret(digest(code), sms.codeDigest)) return;

  const attemptsLeft = --sms.attemptsLeft;
  if (attemptsLeft === 0) refuse("CODE_ATTEMPTS_EXCEEDED");
  refuse("CODE_INVALID", { attemptsLeft });
}

export function callStatus({ now }: Backend, { call, validUntil }: PhoneChallenge) {
  if (call?.hasArrived) return "arrived";
  return now() < validUntil ? "pending" : "expired";
}

export function closePhoneChallenge({ state }: Backend, authHash: string): void {
  state.phoneChallenges.delete(authHash);
}

const awaitsCall = (backend: Backend, challenge: PhoneChallenge) =>
  challenge.call !== undefined && callStatus(backend, challenge) === "pending";

export const awaitedCalls = (backend: Backend, { id }: Account): PhoneChallenge[] =>
  [...backend.state.phoneChallenges.values()].filter(
    (challenge) => challenge.userId === id && awaitsCall(backend, challenge),
  );

export function placeCall(backend: Backend, challenge: PhoneChallenge | undefined): void {
  if (!challenge || !awaitsCall(backend, challenge)) refuse("AUTH_HASH_INVALID");
  challenge.call = { hasArrived: true };
}
