import type { DeviceDirectory } from "./deviceDirectory";
import type { E2eeApi } from "./e2eeApi";
import type { Keyring } from "./store/keyring";

export interface E2eeEnv {
  /** The active account's id. Fails when there is none, as `myUserId` does. */
  scope(): Promise<string>;
  myUserId(): string;
  myDeviceId(): Promise<string>;
}

/**
 * What a task of the engine's chain works with. It has the keys to itself while it runs, and it has no way
 * to the chain, where it would wait for itself.
 */
export interface Task {
  /** Of the account that was active when the task began: a switch midway cannot mix two accounts' keys. */
  keyring: Keyring;
  directory: DeviceDirectory;
  api: E2eeApi;
  env: E2eeEnv;
}
