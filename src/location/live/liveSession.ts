import type { GeoPosition } from "../../platform/location";

/** This is one position as it is sealed. */
export interface LiveSnapshot extends GeoPosition {
  heading?: number;
  ts: number;
}

export interface LiveSessionShare {
  userId: string;
  deviceId: string;
  until: number;
  /** The time of the last position, which is known even where the position cannot be opened. */
  updatedAt: number | null;
  snapshot: LiveSnapshot | null;
}

export type PlacedShare = LiveSessionShare & { snapshot: LiveSnapshot };

export interface LiveSession {
  sessionId: string;
  shares: LiveSessionShare[];
  keyMissing: boolean;
}

/** The device id is null until it has been read. */
export interface Viewer {
  userId: string;
  deviceId: string | null | undefined;
}
