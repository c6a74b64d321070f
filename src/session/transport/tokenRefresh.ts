import { diagLog } from "../../foundation/diagnostics/diagLog";
import { getErrorCode, getErrorParams, getStatus } from "../../foundation/errors/apiError";
import { AppState } from "../../foundation/trackedToolkit";
import { bareHttp } from "../../platform/http";
import type { AnswerOf } from "../../wire/api";
import { deviceRoleOf } from "../account/stage";
import { sessionKeySigner } from "../device/sessionKey";
import { serverClock } from "../serverClock";
import { clientHeaders } from "./clientHeaders";
import { getApiBaseUrl, reportNetworkFailure, whenEndpointReady } from "./endpointStore";
import { apiHooks } from "./hooks";
import { makeSessionProof, staleProofServerTime } from "./sessionProof";
import { changeTokens, readRefreshToken, writeAccessToken, writeRefreshToken } from "./tokenStorage";
import { untilStored } from "./untilStored";

/**
 * The limit is generous because a lost answer may cost a rotated token, and finite because every other call
 * waits for this one.
 */
const REFRESH_TIMEOUT_MS = 60_000;

type RefreshAnswer = AnswerOf<"auth.refreshAuthorization">;

export class NoRefreshTokenError extends Error {
  override readonly name = "NoRefreshTokenError";

  constructor() {
    super("No refresh token");
  }
}

/** The answer belongs to a session that has ended meanwhile, and says nothing about the present one. */
class SessionChangedError extends Error {
  override readonly name = "SessionChangedError";

  constructor() {
    super("The session changed during the token refresh");
  }
}

/**
 * Only a refusal of the refresh token ends the session; after any other failure the session may well be
 * alive.
 */
export function isRefreshRejected(error: unknown): boolean {
  const status = getStatus(error);
  return error instanceof NoRefreshTokenError || status === 401 || status === 403;
}

async function assertSameSession(refreshToken: string): Promise<void> {
  // The phone may have been locked since the first read.
  const stored = await readRefreshToken().catch(() => refreshToken);
  if (stored !== refreshToken) throw new SessionChangedError();
}

/** This call bypasses the interceptors, which would answer a 401 by waiting for this very refresh. */
async function post(refreshToken: string): Promise<RefreshAnswer> {
  const proof = await makeSessionProof(sessionKeySigner, serverClock);
  const response = await bareHttp.post<RefreshAnswer>(
    `${getApiBaseUrl()}/api/auth.refreshAuthorization`,
    { refreshToken, proof },
    { headers: clientHeaders(), timeout: REFRESH_TIMEOUT_MS },
  );
  return response.data;
}

/** Changes nothing on the device, so it also serves a session that is no longer the stored one. */
export async function requestTokens(refreshToken: string): Promise<RefreshAnswer> {
  const noteServerTime = serverClock.ask();
  try {
    return await post(refreshToken);
  } catch (error) {
    const serverTime = staleProofServerTime(getStatus(error), getErrorParams(error));
    if (serverTime === null) throw error;
    noteServerTime(serverTime);
    diagLog("auth", "refresh proof clock adjusted");
    return post(refreshToken);
  }
}

function noteFailure(error: unknown): void {
  const status = getStatus(error);
  const code = getErrorCode(error) ?? "";
  diagLog("auth", `refresh failed status=${status ?? "network"} error=${code} app=${AppState.currentState}`);
  if (status === undefined) void reportNetworkFailure();
}

/** Resolves with the new access token. Callers go through the gate of `refreshGate.ts`. */
export async function performTokenRefresh(): Promise<string> {
  const refreshToken = await readRefreshToken();
  if (!refreshToken) throw new NoRefreshTokenError();
  await whenEndpointReady();

  const { tokens, deviceRole } = await requestTokens(refreshToken).catch(async (error: unknown) => {
    if (getStatus(error) !== undefined) await assertSameSession(refreshToken);
    noteFailure(error);
    throw error;
  });
  await changeTokens(async () => {
    await assertSameSession(refreshToken);
    await untilStored(async () => {
      if (tokens.refreshToken && tokens.refreshToken !== refreshToken)
        await writeRefreshToken(tokens.refreshToken);
      await writeAccessToken(tokens.accessToken);
    });
  });
  diagLog("auth", `refresh ok app=${AppState.currentState}`);

  apiHooks.afterRefresh?.();
  const role = deviceRoleOf(deviceRole);
  if (role) apiHooks.deviceRole?.(role);
  return tokens.accessToken;
}
