import { canVerifyUser, scriptedLock, verifyUser } from "./internal/authenticator";
import { defineNativeModule } from "./internal/nativeModules";
import { isNode } from "./internal/runtime";

/** The device's own screen lock, as a way to ask whether its owner is present. */
export interface DeviceLockModule {
  isAvailable(): Promise<boolean>;
  /** Resolves to true when the owner has confirmed. A browser words its prompt itself, and shows no reason. */
  authenticate(reason: string): Promise<boolean>;
}

export const DeviceLock = defineNativeModule<DeviceLockModule>("DeviceLock", {
  isAvailable: async () => scriptedLock.answer !== undefined || (!isNode && (await canVerifyUser())),
  async authenticate(reason) {
    if (scriptedLock.answer === undefined) return !isNode && verifyUser();
    scriptedLock.asked.push(reason);
    return scriptedLock.answer;
  },
});
