/*
 * Describes what the shell can ask of the map and live location features, with a default set in
 * which starts return a stop that does nothing and promises resolve at once.
 */
import { nothing, nothingLater, nothingToStop, type Stop } from "./defaults";

export interface LocationPorts {
  startMapAuthSync(): Stop;
  startResourceTokenRefresh(): Stop;
  hydrateLiveLocation(): Promise<void>;
  reconcileLiveSharing(): Promise<void>;
  registerLiveLocationHandler(handler: (event: unknown) => Promise<void>): void;
  handleLiveEvent(event: unknown): Promise<void>;
}

export const quietLocation: LocationPorts = {
  startMapAuthSync: nothingToStop,
  startResourceTokenRefresh: nothingToStop,
  hydrateLiveLocation: nothingLater,
  reconcileLiveSharing: nothingLater,
  registerLiveLocationHandler: nothing,
  handleLiveEvent: nothingLater,
};
