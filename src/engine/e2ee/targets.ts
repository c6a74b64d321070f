import type { DeviceAddress } from "../../wire/records";
import { deviceAddress } from "./deviceAddress";
import type { DeviceDirectory } from "./deviceDirectory";
import type { Task } from "./task";

export interface DeviceTarget extends DeviceAddress {
  /** As the directory lists it. */
  identityKey: string;
}

export const addressOf = ({ userId, deviceId }: DeviceAddress) => deviceAddress(userId, deviceId);

export async function thisDevice({ env }: Task): Promise<DeviceAddress> {
  return { userId: env.myUserId(), deviceId: await env.myDeviceId() };
}

/** The users' devices, in the order of the users, without this one. The lists of `forced` are fetched anew. */
export async function targetsOf(
  directory: DeviceDirectory,
  userIds: readonly string[],
  self: DeviceAddress,
  forced: readonly string[],
): Promise<DeviceTarget[]> {
  const targets: DeviceTarget[] = [];
  for (const userId of new Set(userIds)) {
    const devices = await directory.devicesOf(userId, { force: forced.includes(userId) });
    targets.push(...devices.map(({ deviceId, identityKey }) => ({ userId, deviceId, identityKey })));
  }
  // A device id is no secret, and another user's device may bear the same.
  return targets.filter((target) => addressOf(target) !== addressOf(self));
}
