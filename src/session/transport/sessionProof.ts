/*
 * Builds the signed timestamp that a token refresh sends as its proof, and reads the server's time
 * out of an answer that calls the proof stale, so that the caller can correct its clock and sign
 * again.
 */
import { isRecord } from "../../foundation/json";
import type { SessionProof } from "../../wire/auth";
import { SESSION_PROOF_PREFIX } from "../../wire/constants";
import { ApiErrorCode } from "../../wire/errors";
import type { ServerClock } from "../serverClock";

export interface ProofSigner {
  sign(message: string): Promise<string | null>;
}

/**
 * The signed text holds whole units only: 1500.7 is signed as 1500.
 */
export function sessionProofMessage(ts: number): string {
  return `${SESSION_PROOF_PREFIX}${Math.trunc(ts)}`;
}

export async function makeSessionProof(
  signer: ProofSigner,
  clock: ServerClock,
): Promise<SessionProof | null> {
  const ts = clock.now();
  const signature = await signer.sign(sessionProofMessage(ts));
  return signature === null ? null : { ts, signature };
}

/**
 * Null means that the failure has another cause or names no usable time, and requestTokens then
 * rethrows it.
 */
export function staleProofServerTime(status: number | undefined, body: unknown): number | null {
  if (status !== 400 || !isRecord(body) || body.error !== ApiErrorCode.SessionProofStale) return null;
  return typeof body.serverTime === "number" && Number.isFinite(body.serverTime) ? body.serverTime : null;
}
