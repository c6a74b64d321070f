export const LIVE_LOCATION_TASK = "ZunaLiveLocation";

export interface GeoPosition {
  lat: number;
  lon: number;
  /** In metres. */
  accuracy: number;
}

export interface Fix extends GeoPosition {
  /** In degrees from north; missing while the device stands still. */
  heading?: number;
}

export type LiveLocationEvent =
  ({ type: "position"; ts?: number } & Fix) | { type: "stopAll" | "failed" | "expired" };

export interface SharingNotice {
  untilMs: number;
  title: string;
  stopLabel: string;
  channelName: string;
}

export interface PositionSource {
  current(timeoutMs: number): Promise<Fix>;
  lastKnown(): Promise<Fix | undefined>;
  isEnabled(): boolean;
  /** Reports the present position and then every change, until the returned function is called. */
  watch(onFix: (fix: Fix) => void, onRefused: () => void): () => void;
}
