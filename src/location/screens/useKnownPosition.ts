import { useEffect, useState } from "react";
import { bestEffort } from "../../foundation/async/bestEffort";
import { AppState } from "../../foundation/trackedToolkit";
import { setRepeating } from "../../platform/clock";
import type { GeoPosition } from "../../platform/location";
import { currentPosition, lastKnownPosition } from "../live/locationBridge";
import { checkForegroundLocation } from "./locationPermissions";
import { FOLLOW_EVERY_MS, FOLLOW_TIMEOUT_MS, LOCATING_FAILED } from "./useOwnFix";

/**
 * Follows whoever goes to meet a sharer. It is undefined until the device has answered. Looking at others is no reason
 * to ask for the permission.
 */
export function useKnownPosition(): GeoPosition | null | undefined {
  const [position, setPosition] = useState<GeoPosition | null>();

  useEffect(() => {
    async function renew(): Promise<void> {
      if (AppState.currentState !== "active" || (await checkForegroundLocation()) !== "granted") return;
      const fresh = await currentPosition(FOLLOW_TIMEOUT_MS);
      if (fresh) setPosition(fresh);
    }
    const follow = (work: Promise<void>) => bestEffort(work, LOCATING_FAILED);
    follow(lastKnownPosition().then(setPosition).then(renew));
    return setRepeating(() => follow(renew()), FOLLOW_EVERY_MS);
  }, []);

  return position;
}
