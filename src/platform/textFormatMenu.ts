import { defineNativeModule } from "./internal/nativeModules";

/** Would send "textFormatAction" {id}. Missing here: a page cannot add to the selection menu. */
export const TextFormatMenu = defineNativeModule<{
  attach(viewTag: number, items: { id: string; label: string }[]): void;
  detach?(viewTag: number): void;
}>("TextFormatMenu", null);
