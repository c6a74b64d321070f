import { nothing, nothingLater } from "./defaults";

/** Media on their way out, and what other apps share into this one. */
export interface MediaPorts {
  hydrateMediaSettings(): Promise<void>;
  startMediaQueue(): void;
  stopMediaQueue(): void;
  isOverAccountLimit(sizeBytes: number): boolean;
  alertMediaTooLarge(): void;
  extForMime(mime: string): string;
}

export const quietMedia: MediaPorts = {
  hydrateMediaSettings: nothingLater,
  startMediaQueue: nothing,
  stopMediaQueue: nothing,
  isOverAccountLimit: () => false,
  alertMediaTooLarge: nothing,
  extForMime: () => "bin",
};
