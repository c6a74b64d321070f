import { browserPositions } from "./internal/location/browserPositions";
import { startLiveSharing, stopLiveSharing, updateLiveSharing } from "./internal/location/liveSharing";
import type { Fix, GeoPosition, LiveLocationEvent } from "./internal/location/records";
import { scriptedLocation, scriptedPositions } from "./internal/location/scripted";
import { defineNativeModule } from "./internal/nativeModules";
import { isNode } from "./internal/runtime";

export { LIVE_LOCATION_TASK } from "./internal/location/records";
export type { GeoPosition, LiveLocationEvent };

const source = isNode ? scriptedPositions : browserPositions;

const positionOf = ({ lat, lon, accuracy }: Fix): GeoPosition => ({ lat, lon, accuracy });

export const GeoLocation = defineNativeModule("GeoLocation", {
  /** The second number is the accuracy that would do, in metres. A browser cannot be asked for one. */
  getCurrentPosition: async (timeoutMs: number, _second: number) =>
    positionOf(await source.current(timeoutMs)),
  /** Never prompts. */
  async getLastKnownPosition(): Promise<GeoPosition | null> {
    const fix = await source.lastKnown();
    return fix ? positionOf(fix) : null;
  },
  isLocationEnabled: async (): Promise<boolean> => source.isEnabled(),
  /** A browser knows no addresses, and no outside service is told where the user is. */
  reverseGeocode: async (_lat: number, _lon: number, _language: string): Promise<string | null> =>
    scriptedLocation.address,
  startLiveSharing: async (untilMs: number, title: string, stopLabel: string, channelName: string) =>
    startLiveSharing(source, { untilMs, title, stopLabel, channelName }),
  /** Answers whether a running service took the values. */
  updateLiveSharing: async (untilMs: number, title: string, stopLabel: string) =>
    updateLiveSharing({ untilMs, title, stopLabel }),
  stopLiveSharing: async () => stopLiveSharing(),
});
