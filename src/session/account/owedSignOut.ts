// The server ends a session only for whoever holds its tokens. So a sign-out that it has not heard of keeps them,
// sealed, until it has heard, after a restart too. Nothing else uses them any more.

import { untilDone } from "../../foundation/async/retries";
import { getStatus } from "../../foundation/errors/apiError";
import { isRefusal } from "../../foundation/errors/errorBody";
import { isRecord, parseJson } from "../../foundation/json";
import { getCredential, removeCredential, setCredential } from "../../platform/credentialStore";
import { bareHttp } from "../../platform/http";
import { createSerialQueue } from "../../platform/serialQueue";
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

/** By account: several people may have used the phone while the server was out of reach. */
const owed = new Map<string, OwedSignOut>();
const inTurn = createSerialQueue();

const warnOfNote = (error: unknown) => console.warn("[account] отметка о выходе недоступна:", error);

export const isSignOutOwed = () => owed.size > 0;

const save = () =>
  inTurn(() => {
    const signOuts = JSON.stringify([...owed.values()]);
    return owed.size > 0 ? setCredential(SERVICE, "owed", signOuts) : removeCredential(SERVICE);
  }).catch(warnOfNote);

export async function noteOwedSignOut(accountId: string): Promise<void> {
  const accessToken = await readAccessToken().catch(warnOfNote);
  const refreshToken = (await readRefreshToken().catch(warnOfNote)) ?? "";
  if (!accessToken) return;
  owed.set(accountId, { accountId, accessToken, refreshToken });
  await save();
}

/** Returns whose sign-outs an earlier run has left. */
export async function readOwedSignOuts(): Promise<string[]> {
  const stored = parseJson((await getCredential(SERVICE).catch(warnOfNote))?.password);
  // An earlier version of the app noted a single one, without a list.
  for (const signOut of [stored].flat().filter(isRecord)) {
    const accountId = String(signOut.accountId);
    const [accessToken, refreshToken] = [String(signOut.accessToken), String(signOut.refreshToken)];
    owed.set(accountId, { accountId, accessToken, refreshToken });
  }
  return [...owed.keys()];
}

/** For when the server has heard, or the account's next sign-in has replaced the session. */
export async function forgetOwedSignOut(accountId: string): Promise<void> {
  if (owed.delete(accountId)) await save();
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
    if (owed.get(signOut.accountId) !== signOut) return;
    Object.assign(signOut, tokens);
    await save();
    await logOut(tokens.accessToken);
  }
}

async function tell(accountId: string): Promise<void> {
  const signOut = owed.get(accountId);
  if (!signOut) return;
  try {
    await endSession(signOut);
  } catch (error) {
    const status = getStatus(error);
    if (status === undefined) void reportNetworkFailure();
    // A server that refuses these tokens has ended the session already.
    if (status !== 401 && !isRefusal(error)) throw error;
  }
  // The account may have signed in and out again meanwhile, of which the server has not heard yet.
  if (owed.get(accountId) === signOut) await forgetOwedSignOut(accountId);
}

/** Goes on until the server has heard. Completes with the first attempt, whatever came of it. */
export function tellOwedSignOut(accountId: string): Promise<void> {
  return new Promise((resolve) => {
    untilDone(() => tell(accountId).finally(resolve), "clearAuth: logout failed");
  });
}
