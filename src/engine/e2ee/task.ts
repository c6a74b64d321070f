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
 * A task on the engine's chain gets this. It has the keys to itself while it runs, and cannot enqueue another
 * task, which would wait for it for ever.
 */
export interface Task {
  /**
   * The keyring belongs to the account that was active when the task began, so a switch midway cannot mix two
   * accounts' keys.
   */
  keyring: Keyring;
  directory: DeviceDirectory;
  api: E2eeApi;
  env: E2eeEnv;
}
