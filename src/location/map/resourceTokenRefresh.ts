import { stopAll } from "../../foundation/async/stop";
import { onForeground } from "../../foundation/onForeground";
import { now, setRepeating } from "../../platform/clock";
import { getItem, multiRemove, setItem } from "../../platform/keyValueStore";
import { useAuthStore } from "../../session/account/authStore";
import { type ApiTransport, apiTransport } from "../../session/transport/apiTransport";
import { createResourceTokens, type ResourceScope } from "./resourceTokens";

export const CHECK_INTERVAL_MS = 21_600_000;

type AuthState = ReturnType<typeof useAuthStore.getState>;

const hasActiveSession = ({ accessToken, deviceRole }: AuthState) =>
  Boolean(accessToken) && deviceRole !== "pending";

export function createResourceTokenApi({ get }: ApiTransport) {
  return {
    getResourceToken: async (scope: ResourceScope) =>
      (await get("/api/account.getResourceToken", { params: { scope } })).data,
  };
}

const tokens = createResourceTokens({
  api: createResourceTokenApi(apiTransport),
  storage: { get: getItem, set: setItem, remove: multiRemove },
  now,
  hasSession: () => hasActiveSession(useAuthStore.getState()),
});

export const { getResourceToken, peekResourceToken, subscribeResourceToken, clearResourceTokens } = tokens;

/** The checks are answered from memory, unless the token is missing or near its end. */
export function startResourceTokenRefresh(): () => void {
  const ensureAll = () => void tokens.ensureAll();

  function onAuthChange(state: AuthState, before: AuthState): void {
    if (state.accessToken === before.accessToken) {
      if (hasActiveSession(state) && !hasActiveSession(before)) ensureAll();
    } else if (state.accessToken) ensureAll();
    else void clearResourceTokens();
  }

  ensureAll();
  return stopAll([
    useAuthStore.subscribe(onAuthChange),
    onForeground(ensureAll),
    setRepeating(ensureAll, CHECK_INTERVAL_MS),
  ]);
}
