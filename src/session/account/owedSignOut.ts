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

/**
 * By account: several people may have used the phone while the server was out of reach. Null: the account owes nothing
 * any more, whatever the storage still holds of it.
 */
const owed = new Map<string, OwedSignOut | null>();
/** Until the stored list has been read it may hold more, and is not written over. */
let isWhole = false;
const inTurn = createSerialQueue();

const warnOfNote = (error: unknown) => console.warn("[account] отметка о выходе не прочиталась:", error);
const listOwed = () => [...owed.values()].filter((signOut) => signOut !== null);

export const isSignOutOwed = () => !isWhole || listOwed().length > 0;

async function load(): Promise<void> {
  if (isWhole) return;
  const stored = parseJson((await getCredential(SERVICE))?.password);
  // An earlier version of the app noted a single one, without a list.
  for (const signOut of [stored].flat().filter(isRecord)) {
    const accountId = String(signOut.accountId);
    const [accessToken, refreshToken] = [String(signOut.accessToken), String(signOut.refreshToken)];
    if (!owed.has(accountId)) owed.set(accountId, { accountId, accessToken, refreshToken });
  }
  isWhole = true;
}

/** Goes on until the work has succeeded. Completes with the first attempt, whatever came of it. */
function beginUntilDone(work: () => Promise<unknown>, warning: string): Promise<void> {
  return new Promise((resolve) => {
    untilDone(() => work().finally(resolve), warning);
  });
}

async function store(): Promise<void> {
  await load();
  const signOuts = listOwed();
  if (signOuts.length > 0) await setCredential(SERVICE, "owed", JSON.stringify(signOuts));
  else await removeCredential(SERVICE);
}

const save = () => beginUntilDone(() => inTurn(store), "[account] отметка о выходе не записалась:");

export async function noteOwedSignOut(accountId: string): Promise<void> {
  const accessToken = await readAccessToken().catch(warnOfNote);
  const refreshToken = (await readRefreshToken().catch(warnOfNote)) ?? "";
  if (!accessToken) return;
  owed.set(accountId, { accountId, accessToken, refreshToken });
  await save();
}

/** Returns whose sign-outs an earlier run has left. */
export async function readOwedSignOuts(): Promise<string[]> {
  await inTurn(load).catch(warnOfNote);
  return listOwed().map((signOut) => signOut.accountId);
}

/** For when the server has heard, or the account's next sign-in has replaced the session. */
export async function forgetOwedSignOut(accountId: string): Promise<void> {
  owed.set(accountId, null);
  await save();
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

/** Completes with the first attempt, but goes on until the server has heard. */
export const tellOwedSignOut = (accountId: string) =>
  beginUntilDone(() => tell(accountId), "clearAuth: logout failed");
