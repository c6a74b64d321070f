import { isRefusal } from "../../foundation/errors/errorBody";
import { isRecord, parseJson } from "../../foundation/json";
import { now } from "../../platform/clock";
import { DEVICES_PREFIX, type E2eeStorage } from "./store/storage";
import type { E2eeDevice } from "./types";

/** Whoever writes under the keys of others could else have the server asked about every message. */
const KEY_CHECK_INTERVAL_MS = 60_000;

interface AccountStorage {
  scope: string;
  storage: E2eeStorage;
}

interface DeviceDirectoryDeps {
  /** Returns the storage of the active account. */
  storage(): Promise<AccountStorage>;
  getDevices(userId: string): Promise<{ data: { devices: E2eeDevice[] } }>;
}

/** A cached device list never expires: it is used, even when empty, until a caller forces a fetch. */
export interface DeviceDirectory {
  devicesOf(userId: string, options?: { force?: boolean }): Promise<E2eeDevice[]>;
  cachedDevicesOf(userId: string): Promise<E2eeDevice[] | null>;
  /** Whether one of the user's devices has that key. Asks the server only when no cached one has. */
  hasKey(userId: string, identityKey: string): Promise<boolean>;
  /** Empties the memory; the stored lists stay. */
  reset(): void;
}

export function createDeviceDirectory(deps: DeviceDirectoryDeps): DeviceDirectory {
  const lists = new Map<string, E2eeDevice[]>();
  const keysCheckedAt = new Map<string, number>();
  const memoryKey = (scope: string, userId: string) => `${scope}|${userId}`;

  async function cached({ scope, storage }: AccountStorage, userId: string): Promise<E2eeDevice[] | null> {
    const key = memoryKey(scope, userId);
    if (!lists.has(key)) {
      const stored = parseJson(await storage.get(DEVICES_PREFIX + userId).catch(warnOfCache));
      // A fetch that ended during the read is newer than the read, and wins.
      if (isDeviceList(stored) && !lists.has(key)) lists.set(key, stored);
    }
    return lists.get(key) ?? null;
  }

  async function fetched({ scope, storage }: AccountStorage, userId: string): Promise<E2eeDevice[]> {
    const { devices } = (await deps.getDevices(userId)).data;
    lists.set(memoryKey(scope, userId), devices);
    await storage.set(DEVICES_PREFIX + userId, JSON.stringify(devices)).catch(warnOfCache);
    return devices;
  }

  async function hasKey(userId: string, identityKey: string): Promise<boolean> {
    const account = await deps.storage();
    const isThere = (devices: E2eeDevice[] | null) =>
      devices?.some((device) => device.identityKey === identityKey) ?? false;
    if (isThere(await cached(account, userId))) return true;

    const key = memoryKey(account.scope, userId);
    if (now() - (keysCheckedAt.get(key) ?? 0) < KEY_CHECK_INTERVAL_MS) return false;
    const devices = await fetched(account, userId).catch((error: unknown) => {
      if (isRefusal(error)) return [];
      throw error;
    });
    keysCheckedAt.set(key, now());
    return isThere(devices);
  }

  return {
    hasKey,
    async devicesOf(userId, { force = false } = {}) {
      const account = await deps.storage();
      const known = force ? null : await cached(account, userId);
      return known ?? fetched(account, userId);
    },
    cachedDevicesOf: async (userId) => cached(await deps.storage(), userId),
    reset() {
      lists.clear();
      keysCheckedAt.clear();
    },
  };
}

/** Asks the server only when no cached device fits. */
export async function findDevice(
  directory: DeviceDirectory,
  userId: string,
  fits: (device: E2eeDevice) => boolean,
): Promise<E2eeDevice | undefined> {
  const known = await directory.cachedDevicesOf(userId);
  return known?.find(fits) ?? (await directory.devicesOf(userId, { force: true })).find(fits);
}

function isDeviceList(value: unknown): value is E2eeDevice[] {
  return (
    Array.isArray(value) &&
    value.every(
      (device) =>
        isRecord(device) && typeof device.deviceId === "string" && typeof device.identityKey === "string",
    )
  );
}

function warnOfCache(error: unknown): undefined {
  console.warn("[e2ee] кэш устройств недоступен:", error);
}
