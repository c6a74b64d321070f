import { scriptedLock } from "../internal/authenticator";

export const deviceLockControls = {
  /** In Node the device has no lock until a test gives it an answer. */
  deviceLock: {
    answer(isOwner: boolean): void {
      scriptedLock.answer = isOwner;
    },
    /** The reasons of the prompts so far. */
    asked: scriptedLock.asked,
  },
};

export function resetDeviceLock(): void {
  scriptedLock.answer = undefined;
  scriptedLock.asked.length = 0;
}
