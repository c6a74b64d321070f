/*
 * Sends the codes that prove an e-mail address and checks the answers. Each code belongs to a
 * challenge in `state.challenges`, kept under an `authHash` that the client must present with the
 * code. `sendCode` makes the challenge, `resendCode` replaces it under the same hash, and
 * `checkCode` tests an answer without ending it. The caller must therefore use `closeChallenge`
 * once its own step has succeeded, or the code could be used again.
 */
import { randomInt } from "node:crypto";
import type { CodeAnswer, EmailCodeSent } from "../../src/wire/auth";
import { EMAIL_CODE_LENGTH } from "../../src/wire/constants";
import type { Backend, MailedCode } from "../backend";
import { countTry } from "../core/flood";
import { refuse } from "../core/refusal";
import { digest, randomToken, sameSecret } from "../core/secrets";
import { DAY_MS, findUnexpired, iso, secondsUntil } from "../core/time";
import type { Challenge, CodePurpose, CodeSubject } from "../state/state";
import { CODE_LIFE_MS } from "./configuration";

const CODE_ATTEMPTS = 5;
const RECENT_CODES = 20;
/**
 * The challenge outlives its code, a day against 15 minutes, so a late client hears `CODE_EXPIRED`
 * and can still ask for a new code under the same hash.
 */
const CHALLENGE_LIFE_MS = DAY_MS;

export function maskEmail(email: string): string {
  const [initial] = email;
  return `${initial}***${email.slice(email.indexOf("@"))}`;
}

/** There is no mail server: the log is the mailbox. A code sent under a known `authHash` voids the old one. */
export function sendCode(
  backend: Backend,
  subject: CodeSubject,
  authHash = randomToken(),
): Required<EmailCodeSent> {
  const { email, purpose } = subject;
  // Anybody can have codes for some purposes mailed to anybody, and must not use up those for the others.
  countTry(backend, "mailedCode", `${purpose}:${email}`);

  const now = backend.now();
  // The padding keeps leading zeros: with a length of 6, the number 42 would become `000042`.
  const code = String(randomInt(10 ** EMAIL_CODE_LENGTH)).padStart(EMAIL_CODE_LENGTH, "0");
  backend.state.challenges.set(authHash, {
    ...subject,
    codeDigest: digest(code),
    sentAt: now,
    attemptsLeft: CODE_ATTEMPTS,
    expiresAt: now + CHALLENGE_LIFE_MS,
  });
  deliverCode(backend, { to: email, purpose, code, authHash, at: iso(now) });
  return {
    authHash,
    length: EMAIL_CODE_LENGTH,
    timeout: secondsUntil(now + backend.guards.codeResendWaitMs, now),
    delivered: true,
  };
}

export function deliverCode({ log, sent, recentCodes }: Backend, mail: MailedCode): void {
  log(`code ${mail.code} for ${mail.to}, purpose ${mail.purpose}`);
  sent?.codes.push(mail);
  // `push` returns the new length, so the oldest mail drops out once there are more than 20.
  if (recentCodes.push(mail) > RECENT_CODES) recentCodes.shift();
}

function challengeOf({ state, now }: Backend, authHash: string, purposes: CodePurpose[]): Challenge {
  const challenge = findUnexpired(state.challenges, authHash, now());
  // An unknown hash, an expired one and one for another purpose get the same refusal, so the
  // client cannot tell them apart.
  return challenge && purposes.includes(challenge.purpose) ? challenge : refuse("AUTH_HASH_INVALID");
}

export function resendCode(
  backend: Backend,
  authHash: string,
  purposes: CodePurpose[],
): Required<EmailCodeSent> {
  const challenge = challengeOf(backend, authHash, purposes);
  const retryAfter = secondsUntil(challenge.sentAt + backend.guards.codeResendWaitMs, backend.now());
  if (retryAfter > 0) refuse("FLOOD_WAIT", { retryAfter });
  // The old challenge serves as the subject. `sendCode` overwrites its digest, times and tries,
  // and keeps the rest, such as `identityKey`.
  return sendCode(backend, challenge, authHash);
}

/** A right code stays good until `closeChallenge`: the step that it opens may still fail for other reasons. */
export function checkCode(
  backend: Backend,
  { authHash, code }: CodeAnswer,
  purpose: CodePurpose,
): CodeSubject {
  const challenge = challengeOf(backend, authHash, [purpose]);
  if (challenge.attemptsLeft === 0) refuse("CODE_ATTEMPTS_EXCEEDED");
  if (backend.now() >= challenge.sentAt + CODE_LIFE_MS) refuse("CODE_EXPIRED");
  if (sameSecret(digest(code), challenge.codeDigest)) return challenge;

  // The fifth wrong try takes the count from 1 to 0 and is already told that the tries are used
  // up, not that 0 are left.
  const attemptsLeft = --challenge.attemptsLeft;
  return attemptsLeft === 0 ? refuse("CODE_ATTEMPTS_EXCEEDED") : refuse("CODE_INVALID", { attemptsLeft });
}

export function closeChallenge({ state }: Backend, authHash: string): void {
  state.challenges.delete(authHash);
}
