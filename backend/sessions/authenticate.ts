import type { DeviceAddress } from "../../src/wire/records";
import type { Backend, Caller } from "../backend";
import { refuse } from "../core/refusal";
import { readAccessToken } from "./accessToken";

/**
 * Finds the caller behind a session id. A session that a newer sign-in has replaced counts as unknown, not as
 * revoked: SESSION_REVOKED in answer to a late request would sign the device out of its new session.
 */
export function callerOf(backend: Backend, { userId, deviceId }: DeviceAddress, sessionId?: string): Caller {
  const account = backend.state.accounts.get(userId);
  const device = account?.devices.get(deviceId);
  const session = device?.session;
  if (!account || !device || !session || session.id !== sessionId) refuse("UNAUTHORIZED");
  return { backend, account, device, session };
}

/** The call that renews a token and the one that opens the hub take 401; all others 403. */
export function requireLiveSession({ session }: Caller, status: 401 | 403): void {
  if (session.revoked) refuse("SESSION_REVOKED", session.revoked, status);
}

export function requireAdmitted({ session }: Caller): void {
  if (session.role === "pending") refuse("DEVICE_PENDING");
}

export function requirePrimary({ session }: Caller): void {
  if (session.role !== "primary") refuse("DEVICE_NOT_PRIMARY");
}

export function authenticate(backend: Backend, authorization: string | undefined): Caller {
  const token = authorization?.match(/^Bearer (.+)$/i)?.[1];
  const claims = (token && readAccessToken(backend, token)) || refuse("UNAUTHORIZED");
  return callerOf(backend, { userId: claims.sub, deviceId: claims.did }, claims.sid);
}
