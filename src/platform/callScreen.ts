import { defineNativeModule } from "./internal/nativeModules";

/** Would show a call over the lock screen. Missing here: a page cannot. */
export const CallScreen = defineNativeModule<{ setCallMode?(on: boolean): Promise<void> }>(
  "CallScreen",
  null,
);
