/*
 * Opens the welcome screen once the main routes are up and the bootstrap is idle, if the stored
 * flag still asks for it.
 */
import { useEffect } from "react";
import { useCallStore } from "../../../calls/state/callStore";
import { useIsBootstrapBusy } from "../../startup/bootstrap/runner";
import { supersedable } from "../../supersedable";
import { callTakesScreen } from "../../useCalls";
import { markWelcomeShown, shouldShowWelcome } from "../../welcome/welcomeFlag";
import { openRoute } from "../navigationRef";

export function useWelcomeOnce(isInMain: boolean): void {
  const isBootstrapBusy = useIsBootstrapBusy();
  useEffect(() => {
    // The calls are read at this moment only, so the end of a call does not start the effect
    // again.
    if (!isInMain || isBootstrapBusy || callTakesScreen(useCallStore.getState())) return;
    return supersedable(async (isWanted) => {
      // A run that is no longer wanted stops before the flag is written, so a later one can still
      // greet.
      if (!(await shouldShowWelcome()) || !isWanted()) return;
      // First, so that an app that is closed on the welcome screen does not greet again.
      await markWelcomeShown();
      openRoute("Welcome");
    });
  }, [isInMain, isBootstrapBusy]);
}
