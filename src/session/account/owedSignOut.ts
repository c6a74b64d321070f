// The server ends a session only for whoever holds its tokens. So a sign-out that it has not heard of keeps them,
// sealed, until it has heard, after a restart too. Nothing else uses them any more.

import { quietly } from "../../foundation/async/quietly";
import { untilDone } from "../../foundation/async/retries";
import { getStatus } from "../../foundation/errors/apiError";
import { isRefusal } from "../../foundation/errors/errorBody";
import { isRecord } from "../../foundation/json";
import { keepValue } from "../../foundation/keepValue";
import { sealedItem } from "../../foundation/places";
import { removeCredential } from "../../platform/credentialStore";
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

/** An earlier version of the app noted a single one, without a list. */
const parseOwed = (stored: unknown): OwedSignOut[] =>
  [stored]
    .flat()
    .filter(isRecord)
    .map((signOut) => ({
      accountId: String(signOut.accountId),
      accessToken: String(signOut.accessToken),
      refreshToken: String(signOut.refreshToken),
    }));

const sealed = sealedItem(SERVICE);

/** Several people may have used the phone while the server was out of reach. An empty list leaves no credential behind. */
const owed = keepValue(
  { ...sealed, write: (text) => (text === "[]" ? removeCredential(SERVICE) : sealed.write(text)) },
  parseOwed,
);

const withoutAccount = (accountId: string) => (all: OwedSignOut[]) =>
  all.filter((signOut) => signOut.accountId !== accountId);

const warnOfToken = (error: unknown) => console.warn("[account] токен для выхода не прочитался:", error);

/** Also true while the storage does not tell. */
export const isSignOutOwed = async () => (await quietly(owed.read()))?.length !== 0;

export async function noteOwedSignOut(accountId: string): Promise<void> {
  const accessToken = await readAccessToken().catch(warnOfToken);
  const refreshToken = (await readRefreshToken().catch(warnOfToken)) ?? "";
  if (!accessToken) return;
  const signOut = { accountId, accessToken, refreshToken };
  await quietly(owed.change((all) => [...withoutAccount(accountId)(all), signOut]));
}

/** Returns whose sign-outs an earlier run has left. */
export async function readOwedSignOuts(): Promise<string[]> {
  await quietly(owed.read());
  return owed.known.map((signOut) => signOut.accountId);
}

/** For the account's next sign-in, which has replaced the session. */
export async function forgetOwedSignOut(accountId: string): Promise<void> {
  await quietly(owed.change(withoutAccount(accountId)));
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
    if (!owed.known.includes(signOut)) return;
    Object.assign(signOut, tokens);
    await quietly(owed.change((all) => [...all]));
    await logOut(tokens.accessToken);
  }
}

async function tell(accountId: string): Promise<void> {
  const signOut = owed.known.find((noted) => noted.accountId === accountId);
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
  await quietly(owed.change((all) => all.filter((other) => other !== signOut)));
}

/** Completes with the first attempt, but goes on until the server has heard. */
export const tellOwedSignOut = (accountId: string) =>
  new Promise<void>((resolve) => {
    untilDone(() => tell(accountId).finally(resolve), "clearAuth: logout failed");
  });
