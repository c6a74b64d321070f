import { getErrorParams } from "../../foundation/errors/apiError";
import { errorMessageOf } from "../../foundation/errors/errorMessage";
import { removeStoredSession } from "../account/storedSession";
import { apiHooks } from "./hooks";
import { clearHttpCache } from "./httpCache";
import { isExpiringSoon } from "./jwt";
import { isRefreshRejected, performTokenRefresh } from "./tokenRefresh";
import { readAccessToken, removeRefreshToken } from "./tokenStorage";

let running: Promise<string> | undefined;

export const isRefreshRunning = () => running !== undefined;

/** Starts a refresh or joins the running one. A failure is dealt with once, by whoever started it. */
function refresh(onFailure: (error: unknown) => void | Promise<void>): Promise<string> {
  running ??= performTokenRefresh()
    .catch(async (error: unknown) => {
      await onFailure(error);
      throw error;
    })
    .finally(() => {
      running = undefined;
    });
  return running;
}

function endSession(rejection: unknown): void {
  apiHooks.authFailure?.(getErrorParams(rejection).reason);
}

/** A background process has no auth store to sign out, so it only removes the dead tokens from storage. */
async function dropStoredSession(): Promise<void> {
  clearHttpCache();
  await removeStoredSession();
  await removeRefreshToken().catch((error) => console.warn("[auth] refresh-токен не удалён:", error));
}

export function refreshAfterUnauthorized(): Promise<string> {
  return refresh(async (error) => {
    if (!isRefreshRejected(error)) {
      console.warn("[auth] refresh не удался без отказа сервера — сессию не трогаю:", errorMessageOf(error));
    } else if (apiHooks.authFailure) endSession(error);
    else await dropStoredSession();
  });
}

/** Fetches the device's role anew, which only a refresh answer carries. */
export async function refreshAuthorizationNow(): Promise<void> {
  await refresh((error) => {
    if (isRefreshRejected(error)) endSession(error);
  });
}

/**
 * The realtime hub needs a fresh token beforehand, since it cannot repeat a refused connection as a call can.
 * By a clock that is behind, a token looks fresh when it has expired, so one that was refused is renewed as well.
 * Never rejects.
 */
export async function getFreshAccessToken(refused?: string | null): Promise<string | null> {
  const token = await readAccessToken().catch((error) => {
    console.warn("[auth] токен доступа не прочитан:", error);
    return null;
  });
  if (!token || (token !== refused && !isExpiringSoon(token))) return token;
  return refresh((error) => {
    if (isRefreshRejected(error)) return endSession(error);
    console.warn(
      "[auth] рефреш по пути хаба не удался без отказа сервера — сессию не трогаю:",
      errorMessageOf(error),
    );
  }).catch(() => token);
}
