/*
 * Answers position requests from a plain object that can be written to, and passes on moves
 * emitted through `scriptedMoves`.
 */
import { PlatformError } from "../../nativeModule";
import { createListeners } from "../listeners";
import type { Fix, PositionSource } from "./records";

interface ScriptedLocation {
  position: Fix | null;
  enabled: boolean;
  address: string | null;
}

export const NOWHERE: ScriptedLocation = { position: null, enabled: true, address: null };

/**
 * A copy, so that changing it leaves `NOWHERE` intact.
 */
export const scriptedLocation = { ...NOWHERE };
export const scriptedMoves = createListeners<Fix>();

/** In Node the device is wherever the test puts it. */
export const scriptedPositions: PositionSource = {
  async current() {
    if (!scriptedLocation.position) throw new PlatformError("NO_POSITION");
    return scriptedLocation.position;
  },
  lastKnown: async () => scriptedLocation.position ?? undefined,
  isEnabled: () => scriptedLocation.enabled,
  // Writing a new position to `scriptedLocation` does not reach a running watch; only an emitted
  // move does.
  watch(onFix) {
    if (scriptedLocation.position) onFix(scriptedLocation.position);
    return scriptedMoves.add(onFix).remove;
  },
};
