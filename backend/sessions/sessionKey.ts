/*
 * Binds a public key to a session and checks proofs signed with its private half. The key is kept
 * as the base64 text it came in and parsed again for each proof.
 */
import { createPublicKey, type KeyObject, verify } from "node:crypto";
import type { SessionProof } from "../../src/wire/auth";
import { SESSION_PROOF_PREFIX } from "../../src/wire/constants";
import { refuse } from "../core/refusal";
import { MINUTE_MS } from "../core/time";
import type { Session } from "../state/account";

const PROOF_WINDOW_MS = 5 * MINUTE_MS;

function parseKey(publicKey: string): KeyObject {
  try {
    return createPublicKey({ key: Buffer.from(publicKey, "base64"), format: "der", type: "spki" });
  } catch {
    return refuse("SESSION_KEY_INVALID");
  }
}

export function bindSessionKey(session: Session, publicKey: string): void {
  if (session.publicKey) refuse("SESSION_KEY_ALREADY_BOUND");
  // `prime256v1` is OpenSSL's name for P-256. A key without a curve, such as an RSA key, parses
  // but is refused here.
  if (parseKey(publicKey).asymmetricKeyDetails?.namedCurve !== "prime256v1") refuse("SESSION_KEY_INVALID");
  session.publicKey = publicKey;
}

export function verifyProof(publicKey: string, proof: SessionProof | null, now: number): void {
  if (!proof) refuse("SESSION_PROOF_REQUIRED");
  const signed = Buffer.from(`${SESSION_PROOF_PREFIX}${proof.ts}`);
  // The signature is r and s side by side, as Web Crypto gives it, not DER.
  const key = { key: parseKey(publicKey), dsaEncoding: "ieee-p1363" } as const;
  if (!verify("sha256", signed, key, Buffer.from(proof.signature, "base64"))) refuse("SESSION_PROOF_INVALID");
  // Works both ways: six minutes behind or ahead fails, exactly five passes.
  if (Math.abs(proof.ts - now) > PROOF_WINDOW_MS) refuse("SESSION_PROOF_STALE", { serverTime: now });
}
