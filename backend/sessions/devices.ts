/*
 * Looks up the devices of an account and tells which of them are signed in, and in which role. The
 * questions build on `liveSession`, which hides a revoked session: the role filters, the search
 * for the primary phone and the list for the user all treat such a device as signed out, although
 * the session stays on it. Only `ensureDevice` changes the account.
 */
import type { DeviceAuthorization } from "../../src/wire/account";
import type { DeviceAddress, DeviceRole } from "../../src/wire/records";
import type { Backend, Caller } from "../backend";
import { iso } from "../core/time";
import type { Account, Device, Session } from "../state/account";

const PUSH_PROVIDERS = { pushFcm: "Fcm", pushHms: "Hms" } as const;

export const findDevice = ({ state }: Backend, { userId, deviceId }: DeviceAddress) =>
  state.accounts.get(userId)?.devices.get(deviceId);

export const addressOf = (device: Device): DeviceAddress => ({ userId: device.userId, deviceId: device.id });

/**
 * A known id yields the same object, with its queue and session; a new one starts with an empty
 * queue and no session.
 */
export function ensureDevice(account: Account, deviceId: string): Device {
  const device = account.devices.get(deviceId) ?? { id: deviceId, userId: account.id, queue: new Map() };
  account.devices.set(deviceId, device);
  return device;
}

export const liveSession = ({ session }: Device): Session | undefined =>
  session?.revoked ? undefined : session;

/** Signed in, and not waiting to be let in. */
export function isAdmitted(device: Device): boolean {
  const session = liveSession(device);
  return session !== undefined && session.role !== "pending";
}

export const signedInDevices = (account: Account) => [...account.devices.values()].filter(liveSession);

export const devicesWithRole = (account: Account, role: DeviceRole): Device[] =>
  signedInDevices(account).filter(({ session }) => session?.role === role);

/**
 * Undefined when no primary phone is signed in, for example after its session was revoked.
 */
export const primaryOf = (account: Account): Device | undefined => devicesWithRole(account, "primary")[0];

export function listAuthorizations({ account, device: current }: Caller): DeviceAuthorization[] {
  return [...account.devices.values()].flatMap((device) => {
    const session = liveSession(device);
    // `flatMap` drops an empty array, so a signed-out device leaves no gap in the list.
    if (!session) return [];
    const { registration, role } = session;
    return {
      deviceId: device.id,
      deviceName: registration?.deviceName ?? "",
      platform: registration?.platform ?? "",
      provider: registration?.push ? PUSH_PROVIDERS[registration.push.type] : "",
      appVersion: registration?.appVersion ?? "",
      lastSeenAt: iso(session.lastSeenAt),
      hasPushToken: Boolean(registration?.push),
      role,
      kind: role === "linked" ? "tablet" : undefined,
      isCurrent: device === current,
    };
  });
}
