import { useEffect, useState } from "react";
import { bestEffort } from "../../foundation/async/bestEffort";
import { stopAll } from "../../foundation/async/stop";
import { onForeground } from "../../foundation/onForeground";
import { useLatest } from "../../foundation/useLatest";
import { setRepeating } from "../../platform/clock";
import type { GeoPosition } from "../../platform/location";
import { currentPosition, isLocationEnabled, lastKnownPosition } from "../live/locationBridge";
import {
  checkForegroundLocation,
  ensureForegroundLocation,
  type LocationPermission,
} from "./locationPermissions";

export const FOLLOW_EVERY_MS = 10_000;
export const FOLLOW_TIMEOUT_MS = 8000;
/** A browser gives access from its own bar, without the page being left for a moment. */
const CHECK_ACCESS_EVERY_MS = 1000;
export const LOCATING_FAILED = "[geo] не удалось определить местоположение:";

export interface OwnFixState {
  permission?: LocationPermission;
  servicesOn: boolean;
  fix?: GeoPosition;
  failed: boolean;
}

const UNKNOWN: OwnFixState = { servicesOn: true, failed: false };

function createLocator(show: (state: OwnFixState) => void, onLocated: (fix: GeoPosition) => void) {
  let state = UNKNOWN;
  /** Only the newest run applies what it finds. */
  let run = 0;
  let isOpen = false;

  function set(change: Partial<OwnFixState>): void {
    state = { ...state, ...change };
    show(state);
  }

  async function locate(): Promise<void> {
    const thisRun = ++run;
    const apply = (change: Partial<OwnFixState>) => {
      if (!isOpen || thisRun !== run) return;
      set(change);
      if (change.fix) onLocated(change.fix);
    };
    apply({ failed: false });
    apply({ servicesOn: await isLocationEnabled() });
    const known = await lastKnownPosition();
    if (known) apply({ fix: known });
    const fresh = await currentPosition();
    apply(fresh ? { fix: fresh } : { failed: !state.fix });
  }

  async function learnPermission(ask: () => Promise<LocationPermission>): Promise<void> {
    const answer = await ask();
    if (!isOpen) return;
    // Access that a browser was given for this time only reads later as access that can be asked for.
    const permission = answer === "denied" && state.permission === "granted" ? "granted" : answer;
    set({ permission });
    if (permission !== "granted") return;
    if (state.fix) set({ servicesOn: await isLocationEnabled() });
    else await locate();
  }

  const recheck = () => bestEffort(learnPermission(checkForegroundLocation), LOCATING_FAILED);
  const needsAccess = () => state.permission !== undefined && state.permission !== "granted";

  async function follow(): Promise<void> {
    const fix = state.permission === "granted" && (await currentPosition(FOLLOW_TIMEOUT_MS));
    if (fix && isOpen) set({ fix });
  }

  return {
    retry: () => bestEffort(locate(), LOCATING_FAILED),
    start(): () => void {
      isOpen = true;
      bestEffort(learnPermission(ensureForegroundLocation), LOCATING_FAILED);
      const stop = stopAll([
        setRepeating(() => void follow(), FOLLOW_EVERY_MS),
        setRepeating(() => needsAccess() && recheck(), CHECK_ACCESS_EVERY_MS),
        // The user may be back from the system's settings.
        onForeground(recheck),
      ]);
      return () => {
        isOpen = false;
        stop();
      };
    },
  };
}

/** Asks for the permission and keeps the own position fresh. `onLocated` hears of a search's finds, not of the later fixes. */
export function useOwnFix(onLocated: (fix: GeoPosition) => void) {
  const [state, setState] = useState(UNKNOWN);
  const listener = useLatest(onLocated);
  const [locator] = useState(() => createLocator(setState, (fix) => listener.current(fix)));
  useEffect(() => locator.start(), [locator]);
  return { ...state, retry: locator.retry };
}
