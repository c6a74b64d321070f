import { defineNativeModule } from "./internal/nativeModules";

export interface HmsAvailabilityModule {
  getAvailablePushService?(): Promise<string>;
}

export const HmsAvailability = defineNativeModule<HmsAvailabilityModule>("HmsAvailability", {
  getAvailablePushService: async () => "FCM",
});

interface Subscription {
  remove(): void;
}

export interface HmsPlugin {
  instanceId?: {
    // biome-ignore lint/suspicious/noConfusingVoidType: some versions answer only through `events`.
    getToken(scope: "HCM"): Promise<unknown> | void;
    deleteToken(scope: "HCM"): Promise<unknown>;
    getAAID?(): Promise<unknown>;
  };
  events?: {
    onTokenReceived(listener: (event: unknown) => void): Subscription;
    onTokenError(listener: (event: unknown) => void): Subscription;
    onRemoteMessage?(listener: (message: unknown) => void): Subscription;
  };
  setBackgroundMessageHandler?(handler: (message: unknown) => Promise<void>): void;
}

const plugin = defineNativeModule<HmsPlugin>("HmsPlugin", null);

/** Null where the device lacks that push service, as a browser does. May throw. */
export function loadHmsPlugin(): HmsPlugin | null {
  return plugin.get();
}
