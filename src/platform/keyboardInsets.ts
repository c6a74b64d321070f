import { defineNativeModule } from "./internal/nativeModules";

/** Would send "keyboardInsetChanged" {height?}. Missing here: `Keyboard` of the toolkit tells the height. */
export const KeyboardInsets = defineNativeModule<{
  start?(): void;
  stop?(): void;
}>("KeyboardInsets", null);
