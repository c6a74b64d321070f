import { isRecord } from "../../foundation/json";
import { now as currentTime } from "../../platform/clock";
import type { SessionProof } from "../../wire/auth";
import { SESSION_PROOF_PREFIX } from "../../wire/constants";
import { ApiErrorCode } from "../../wire/errors";

/** The phone's clock, shifted by what the server last said of its own. */
export interface ProofClock {
  ts(): number;
  adjust(serverTime: number): void;
}

export interface ProofSigner {
  sign(message: string): Promise<string | null>;
}

export function createProofClock(now = currentTime): ProofClock {
  let offsetMs = 0;
  return {
    ts: () => Math.trunc(now() + offsetMs),
    adjust(serverTime) {
      offsetMs = serverTime - now();
    },
  };
}

export function sessionProofMessage(ts: number): string {
  return `${SESSION_PROOF_PREFIX}${Math.trunc(ts)}`;
}

export async function makeSessionProof(signer: ProofSigner, clock: ProofClock): Promise<SessionProof | null> {
  const ts = clock.ts();
  const signature = await signer.sign(sessionProofMessage(ts));
  return signature === null ? null : { ts, signature };
}

export function staleProofServerTime(status: number | undefined, body: unknown): number | null {
  if (status !== 400 || !isRecord(body) || body.error !== ApiErrorCode.SessionProofStale) return null;
  return typeof body.serverTime === "number" && Number.isFinite(body.serverTime) ? body.serverTime : null;
}
