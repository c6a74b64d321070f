/*
 * Follows the configuration version reported by the transport and reloads the configuration when
 * it rises. The installed observer feeds raw values to one tracker for the whole module, whose
 * callback starts the load. The same tracker tells loads that name no version which one to ask
 * for.
 */
import { useLimitsStore } from "../account/limitsStore";
import { setConfigVersionObserver } from "../transport/hooks";
import { setKnownConfigVersionSource, useAppConfigStore } from "./appConfigStore";

export function parseConfigVersion(value: unknown): number | undefined {
  // Spaces around the digits are allowed: " 7 " gives 7, while "6.5", "-1" and "" give undefined.
  if (typeof value === "string") return /^\d+$/.test(value.trim()) ? Number(value) : undefined;
  return typeof value === "number" && Number.isInteger(value) && value >= 0 ? value : undefined;
}

/** Reports the first version that it sees, and after that every higher one. */
export function createConfigVersionTracker(onChange: (version: number, first: boolean) => void) {
  let held: number | undefined;
  return {
    observe(raw: unknown): void {
      const version = parseConfigVersion(raw);
      if (version === undefined || (held !== undefined && version <= held)) return;
      const first = held === undefined;
      // Held before the callback runs, so that the same version seen again during the reload does
      // not start another one.
      held = version;
      try {
        onChange(version, first);
      } catch (error) {
        // An error in the callback stops here and does not reach whoever reported the version.
        console.warn("[config] обработчик новой версии настроек упал:", error);
      }
    },
    current: () => held,
    reset(): void {
      held = undefined;
    },
  };
}

const tracker = createConfigVersionTracker((version, first) => {
  console.log(`[config] версия настроек ${version}${first ? " (точка отсчёта)" : ""} — перечитываю конфиг`);
  void useAppConfigStore.getState().load({ v: version });
  // The first version is only a baseline and says nothing about a change, so the limits stay
  // valid.
  if (!first) useLimitsStore.getState().markStale();
});

export function installConfigVersionTracking(): () => void {
  setConfigVersionObserver(tracker.observe);
  setKnownConfigVersionSource(tracker.current);
  // Uninstalling detaches the tracker but keeps the version it holds.
  return () => {
    setConfigVersionObserver(null);
    setKnownConfigVersionSource(null);
  };
}

/** Another origin may count its versions differently. */
export function resetConfigVersion(): void {
  // After 7 and a reset, a 3 is reported again, as a first version.
  tracker.reset();
}
