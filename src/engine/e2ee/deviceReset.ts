import { deviceAddress } from "./deviceAddress";
import { forgetKeyHolders } from "./store/groupRecords";
import { parseSessionRecord, retiredItem } from "./store/sessionRecords";
import { type StoredItem, sessionKeyOf } from "./store/storage";
import type { Task } from "./task";

/** Writes no more to devices that have gone. What they wrote before may still be on its way, and can be read. */
export async function resetDevicesOf(
  { keyring: { storage }, directory }: Task,
  userId: string,
  announce?: () => Promise<unknown>,
) {
  const devices = await directory.devicesOf(userId, { force: true }).catch((error: unknown) => {
    console.warn(`[e2ee] список устройств ${userId} не получен — сбрасываю все сессии с ним:`, error);
    return [];
  });
  const listedKeys = new Map(devices.map(({ deviceId, identityKey }) => [deviceId, identityKey]));

  const prefix = sessionKeyOf(userId, "");
  const staleAddresses: string[] = [];
  const retired: StoredItem[] = [];
  for (const key of await storage.keysWithPrefix(prefix)) {
    const deviceId = key.slice(prefix.length);
    const record = parseSessionRecord(await storage.get(key));
    if (!record?.p || record.k === listedKeys.get(deviceId)) continue;
    staleAddresses.push(deviceAddress(userId, deviceId));
    retired.push(retiredItem(key, record));
  }
  if (retired.length === 0) return false;

  // The sessions are retired last, because a repeat finds the stale devices by them.
  await announce?.();
  await forgetKeyHolders(storage, staleAddresses);
  await storage.setAll(retired);
  return true;
}
