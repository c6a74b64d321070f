import { defineNativeModule } from "./internal/nativeModules";
import { isNode } from "./internal/runtime";
import { bringAppToFront } from "./internal/windows";

/** Shows a call over whatever window is open. A phone also shows it over the lock screen, which a page cannot. */
export const CallScreen = defineNativeModule<{ setCallMode?(on: boolean): Promise<void> }>(
  "CallScreen",
  isNode ? null : { setCallMode: async (on) => bringAppToFront(on) },
);
