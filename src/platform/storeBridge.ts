import { defineNativeModule } from "./internal/nativeModules";

export interface StoreBridgeModule {
  store: string;
  openStorePage(url: string | null): Promise<void>;
}

/** Missing: a page comes from no app store. */
export const StoreBridge = defineNativeModule<StoreBridgeModule>("StoreBridge", null);
