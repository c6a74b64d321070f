// The server ends a session only for whoever holds its tokens. So a sign-out that it has not heard of keeps them,
// sealed, until it has heard, after a restart too. Nothing else uses them any more.

import { untilDone } from "../../foundation/async/retries";
import { getStatus } from "../../foundation/errors/apiError";
import { isRefusal } from "../../foundation/errors/errorBody";
import { isRecord, parseJson } from "../../foundation/json";
import { getCredential, removeCredential, setCredential } from "../../platform/credentialStore";
import { bareHttp } from "../../platform/http";
import { clientHeaders } from "../transport/clientHeaders";
import { getApiBaseUrl, reportNetworkFailure } from "../transport/endpointStore";
import { requestTokens } from "../transport/tokenRefresh";
import { readAccessToken, readRefreshToken } from "../transport/tokenStorage";

const SERVICE = "com.dozezer.owedSignOut";
const TIMEOUT_MS = 15_000;

interface OwedSignOut {
  accountId: string;
  accessToken: string;
  refreshToken: string;
}

let owed: OwedSignOut | undefined;

const warnOfNote = (error: unknown) => console.warn("[account] отметка о выходе недоступна:", error);

export const isSignOutOwed = () => owed !== undefined;

async function note(signOut: OwedSignOut): Promise<void> {
  owed = signOut;
  await setCredential(SERVICE, signOut.accountId, JSON.stringify(signOut)).catch(warnOfNote);
}

export async function noteOwedSignOut(accountId: string): Promise<void> {
  const accessToken = await readAccessToken().catch(warnOfNote);
  const refreshToken = (await readRefreshToken().catch(warnOfNote)) ?? "";
  if (accessToken) await note({ accountId, accessToken, refreshToken });
}

/** Returns whose sign-out an earlier run has left. */
export async function readOwedSignOut(): Promise<string | undefined> {
  const stored = parseJson((await getCredential(SERVICE).catch(warnOfNote))?.password);
  if (!isRecord(stored)) return undefined;
  const { accountId, accessToken, refreshToken } = stored;
  owed = {
    accountId: String(accountId),
    accessToken: String(accessToken),
    refreshToken: String(refreshToken),
  };
  return owed.accountId;
}

/** For when the server has heard, or the account's next sign-in has replaced the session. */
export async function forgetOwedSignOut(accountId: string): Promise<void> {
  if (owed?.accountId !== accountId) return;
  owed = undefined;
  await removeCredential(SERVICE).catch(warnOfNote);
}

async function logOut(accessToken: string): Promise<void> {
  const headers = { ...clientHeaders(), Authorization: `Bearer ${accessToken}` };
  await bareHttp.post(`${getApiBaseUrl()}/api/auth.logOut`, {}, { headers, timeout: TIMEOUT_MS });
}

async function endSession(signOut: OwedSignOut): Promise<void> {
  try {
    await logOut(signOut.accessToken);
  } catch (error) {
    if (getStatus(error) !== 401) throw error;
    const { tokens } = await requestTokens(signOut.refreshToken);
    // A sign-in to the same account has replaced the session meanwhile, and the new tokens may be its own.
    if (owed !== signOut) return;
    await note({ ...signOut, ...tokens });
    await logOut(tokens.accessToken);
  }
}

async function tell(): Promise<void> {
  const signOut = owed;
  if (!signOut) return;
  try {
    await endSession(signOut);
  } catch (error) {
    const status = getStatus(error);
    if (status === undefined) void reportNetworkFailure();
    // A server that refuses these tokens has ended the session already.
    if (status !== 401 && !isRefusal(error)) throw error;
  }
  await forgetOwedSignOut(signOut.accountId);
}

/** Goes on until the server has heard. Completes with the first attempt, whatever came of it. */
export function tellOwedSignOut(): Promise<void> {
  return new Promise((resolve) => {
    untilDone(() => tell().finally(resolve), "clearAuth: logout failed");
  });
}
