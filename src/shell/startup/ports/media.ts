import { nothing } from "./defaults";

/** Media on their way out, and what other apps share into this one. */
export interface MediaPorts {
  startMediaQueue(): void;
  stopMediaQueue(): void;
}

export const quietMedia: MediaPorts = {
  startMediaQueue: nothing,
  stopMediaQueue: nothing,
};
