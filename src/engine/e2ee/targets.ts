import type { DeviceAddress } from "../../wire/records";
import { deviceAddress } from "./deviceAddress";
import type { DeviceDirectory } from "./deviceDirectory";
import { IDENTITY_KEY } from "./store/storage";
import type { Task } from "./task";
import type { E2eeDevice } from "./types";

export interface DeviceTarget extends DeviceAddress {
  /** As the directory lists it. */
  identityKey: string;
}

export const addressOf = ({ userId, deviceId }: DeviceAddress) => deviceAddress(userId, deviceId);

export async function thisDevice({ keyring, env }: Task): Promise<E2eeDevice> {
  return { deviceId: await env.myDeviceId(), identityKey: (await keyring.storage.get(IDENTITY_KEY)) ?? "" };
}

/** The users' devices, in the order of the users, without this one. The lists of `forced` are fetched anew. */
export async function targetsOf(
  directory: DeviceDirectory,
  userIds: readonly string[],
  self: E2eeDevice,
  forced: readonly string[],
): Promise<DeviceTarget[]> {
  const targets: DeviceTarget[] = [];
  for (const userId of new Set(userIds)) {
    const devices = await directory.devicesOf(userId, { force: forced.includes(userId) });
    for (const { deviceId, identityKey } of devices) {
      if (deviceId !== self.deviceId && identityKey !== self.identityKey) {
        targets.push({ userId, deviceId, identityKey });
      }
    }
  }
  return targets;
}
