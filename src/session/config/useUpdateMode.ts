/*
 * Joins the configured limits and the server's refusal into one live decision for components.
 */
import { useMemo } from "react";
import { getAppBuild } from "../device/appBuild";
import { useAppConfigStore } from "./appConfigStore";
import { decideUpdateMode, type UpdateDecision } from "./updateDecision";
import { useUpdateStore } from "./updateStore";

/** Whether this build must, or should, be updated. */
export function useUpdateMode(): UpdateDecision {
  const update = useAppConfigStore((state) => state.config.update);
  const upgradeSignal = useUpdateStore((state) => state.upgradeSignal);
  // Both inputs keep their identity until they are replaced, so the same decision object is
  // returned across unrelated renders.
  return useMemo(
    () => decideUpdateMode({ build: getAppBuild(), update, upgradeSignal }),
    [update, upgradeSignal],
  );
}
