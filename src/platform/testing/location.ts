import { runningNotice, stopLiveSharing } from "../internal/location/liveSharing";
import { type Fix, LIVE_LOCATION_TASK, type LiveLocationEvent } from "../internal/location/records";
import { NOWHERE, scriptedLocation, scriptedMoves } from "../internal/location/scripted";
import type { MapViewProps } from "../internal/maps/records";
import { mapRequestHeaders } from "../internal/maps/requestHeaders";
import { scriptedMaps } from "../internal/maps/scripted";
import { runTask } from "../internal/tasks";
import { rendered } from "./rendered";

type MapEvents = Required<Pick<MapViewProps, "onPress" | "onFinishLoading" | "onRegionChange">>;

/** In Node only; in a page the position and the map are real. */
export const locationControls = {
  location: {
    /** A running share hears of it too. */
    set(position: Fix | null): void {
      scriptedLocation.position = position;
      if (position) scriptedMoves.emit(position);
    },
    set enabled(enabled: boolean) {
      scriptedLocation.enabled = enabled;
    },
    set address(address: string | null) {
      scriptedLocation.address = address;
    },
    event: (event: LiveLocationEvent) => runTask(LIVE_LOCATION_TASK, event),
    get sharing() {
      return runningNotice();
    },
  },
  map: {
    /** The event goes to the map that was shown last. */
    fire<Name extends keyof MapEvents>(event: Name, ...data: Parameters<MapEvents[Name]>): void {
      const listener = scriptedMaps.shown.at(-1)?.current[event];
      rendered(() => listener && Reflect.apply(listener, undefined, data));
    },
    commands: scriptedMaps.commands,
    headers: mapRequestHeaders,
    /** What a snapshot answers with; with null it fails. */
    set snapshot(uri: string | null) {
      scriptedMaps.snapshot = uri;
    },
  },
};

export function resetLocation(): void {
  stopLiveSharing();
  Object.assign(scriptedLocation, NOWHERE);
  scriptedMaps.commands.length = 0;
  scriptedMaps.snapshot = null;
  mapRequestHeaders.clear();
}
