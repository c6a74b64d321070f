/*
 * Joins the streak section of the app configuration with the enabled switch and converts it for
 * the streak time rules.
 */
import { useMemo } from "react";
import { useAppConfigStore, useStreaksEnabled } from "../../session/config/appConfigStore";
import { type StreakConfig, toStreakConfig } from "../../wire/streakTime";

/** Streaks are off until the real configuration is known. */
export function useStreakConfig(): StreakConfig {
  const streaks = useAppConfigStore((state) => state.config.streaks);
  const enabled = useStreaksEnabled();
  // The clock's memo depends on this object, so it must keep its identity while the inputs are
  // unchanged. `enabled` comes last to override the section's own value.
  return useMemo(() => toStreakConfig({ ...streaks, enabled }), [streaks, enabled]);
}
