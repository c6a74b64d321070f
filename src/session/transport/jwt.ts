import { isRecord, type JsonRecord } from "../../foundation/json";
import { serverClock } from "../serverClock";

/** A token with less time left could expire between our look at it and the server's. */
const EXPIRY_MARGIN_MS = 30_000;

/** Reads the claims without checking the signature: that is the server's job. */
export function decodeJwtPayload(token: string): JsonRecord | null {
  const encoded = token.split(".")[1];
  if (!encoded) return null;
  try {
    const payload: unknown = JSON.parse(atob(encoded.replaceAll("-", "+").replaceAll("_", "/")));
    return isRecord(payload) ? payload : null;
  } catch {
    return null;
  }
}

export function isExpiringSoon(token: string): boolean {
  const expiresAtSec = decodeJwtPayload(token)?.exp;
  return typeof expiresAtSec === "number" && expiresAtSec * 1000 - serverClock.now() < EXPIRY_MARGIN_MS;
}
