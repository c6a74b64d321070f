import { deviceControls, resetDevice } from "./testing/device";
import { networkControls, resetNetwork } from "./testing/network";
import { resetStorage, storageControls } from "./testing/storage";

export type { ScriptedAnswer, ScriptedRequest } from "./internal/network/scripted";

/** The handles by which a test plays the device, for the app of this module graph. The app never imports it. */
export const testPlatform = {
  ...deviceControls,
  ...storageControls,
  ...networkControls,

  /** Empties every store and record, and takes back all that was set. */
  reset(): void {
    resetDevice();
    resetStorage();
    resetNetwork();
  },
};
