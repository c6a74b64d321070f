/*
 * Types the calls by which a device publishes its encryption keys and collects those of others.
 * Each method name fixes the verb, input and answer, and a claim turns device addresses into
 * bundles, which join an address with its keys.
 */
import type { Empty, Get, Post } from "./method";
import type { DeviceAddress, InputUser } from "./records";

export interface DeviceKeys {
  identityKey: string;
  signingKey: string;
  signedPrekey: string;
  signedPrekeySignature: string;
}

export interface OneTimeKey {
  keyId: string;
  key: string;
}

/**
 * Each bundle repeats its address, so a caller can match it to the requested device without
 * relying on the list's order.
 */
export interface KeyBundle extends DeviceAddress, DeviceKeys {
  /** Missing when the device has none left. */
  oneTimeKey?: { key: string };
}

export interface ListedDevice {
  deviceId: string;
  identityKey: string;
}

export interface E2eeStatus {
  enabled: boolean;
  identityKey?: string;
  oneTimeKeysLeft: number;
}

export interface E2eeMethods {
  "e2ee.getStatus": Get<Empty, E2eeStatus>;
  "e2ee.publishKeys": Post<DeviceKeys & { oneTimeKeys: OneTimeKey[] }, Empty>;
  "e2ee.uploadOneTimeKeys": Post<{ oneTimeKeys: OneTimeKey[] }, Empty>;
  "e2ee.dropKeys": Post<Empty, Empty>;
  "e2ee.getDevices": Post<{ userId: InputUser }, { devices: ListedDevice[] }>;
  "e2ee.claimKeys": Post<{ devices: DeviceAddress[] }, { bundles: KeyBundle[] }>;
}
