/*
 * Gathers the controls of the single areas into one object for tests, and their resets into one
 * call. The groups are spread once, when the module loads, so a getter at the top of a group would
 * be frozen at its first value, while one inside a nested object stays live. Later entries win
 * over earlier ones of the same name, which is why `video` is built anew behind `elementControls`:
 * it keeps the members from there and gains `result`.
 */
import { accessControls, resetAccess } from "./testing/access";
import { callControls, resetCalls } from "./testing/calls";
import { deviceControls, resetDevice } from "./testing/device";
import { deviceLockControls, resetDeviceLock } from "./testing/deviceLock";
import { dialogControls, resetDialogs } from "./testing/dialogs";
import { elementControls } from "./testing/elements";
import { failureControls, resetFailures } from "./testing/failures";
import { locationControls, resetLocation } from "./testing/location";
import { mediaControls, resetMedia, setVideoResult } from "./testing/media";
import { networkControls, resetNetwork } from "./testing/network";
import { notificationControls, resetNotifications } from "./testing/notifications";
import { pushControls, resetPush } from "./testing/push";
import { qrControls, resetQr } from "./testing/qr";
import { recordingControls, resetRecording } from "./testing/recording";
import { resetScreen, screenControls } from "./testing/screen";
import { resetStorage, storageControls } from "./testing/storage";

export type { ScriptedAnswer, ScriptedRequest } from "./internal/network/scripted";

/** The handles by which a test plays the device, for the app of this module graph. The app never imports it. */
export const testPlatform = {
  ...deviceControls,
  ...deviceLockControls,
  ...qrControls,
  ...storageControls,
  ...failureControls,
  ...networkControls,
  ...pushControls,
  ...callControls,
  ...notificationControls,
  ...dialogControls,
  ...recordingControls,
  ...screenControls,
  ...elementControls,
  ...mediaControls,
  video: { ...elementControls.video, result: setVideoResult },
  ...accessControls,
  ...locationControls,

  /** Empties every store and record, and takes back all that was set. */
  reset(): void {
    // The resets run one after another without a catch, so one that throws leaves those below it
    // undone.
    resetDevice();
    resetDeviceLock();
    resetQr();
    resetStorage();
    resetFailures();
    resetNetwork();
    resetMedia();
    resetPush();
    resetCalls();
    resetNotifications();
    resetDialogs();
    resetRecording();
    resetScreen();
    // Empties the clipboard held in memory too, along with permissions and contacts.
    resetAccess();
    resetLocation();
  },
};
