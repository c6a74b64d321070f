import { bestEffort } from "../../foundation/async/bestEffort";
import { setAfterRefreshHandler, setAuthFailureHandler, setDeviceRoleHandler } from "../transport/hooks";
import { bindSessionKeyIfNeeded, useAuthStore } from "./authStore";
import { isSigningOut } from "./signOut";
import { sessionEndReasonOf } from "./stage";

function onSessionEnded(serverReason?: string): void {
  const { user, clearAuth } = useAuthStore.getState();
  const reason = sessionEndReasonOf(serverReason);
  // Calls that were under way fail too, mostly without a reason; they must not erase the reason why the session
  // ended.
  const isFirstNews = user !== null && !isSigningOut();
  if (reason || isFirstNews) useAuthStore.setState({ sessionEndReason: reason });
  bestEffort(
    clearAuth({ notifyServer: false, wipeData: reason === "account_deleted" }),
    "setAuthFailureHandler: clearAuth failed",
  );
}

/** Lets what the API client learns about the session reach the auth store. */
export function installAuthHooks(): () => void {
  setAuthFailureHandler(onSessionEnded);
  setDeviceRoleHandler((role) => useAuthStore.getState().applyDeviceRole(role));
  setAfterRefreshHandler(() => void bindSessionKeyIfNeeded());
  return () => {
    setAuthFailureHandler(null);
    setDeviceRoleHandler(null);
    setAfterRefreshHandler(null);
  };
}
