import { deviceAddress } from "./deviceAddress";
import { forgetKeyHolders } from "./store/groupRecords";
import { parseSessionRecord } from "./store/sessionRecords";
import { sessionKeyOf } from "./store/storage";
import type { Task } from "./task";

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
  const staleIds: string[] = [];
  for (const key of await storage.keysWithPrefix(prefix)) {
    const deviceId = key.slice(prefix.length);
    const record = parseSessionRecord(await storage.get(key));
    if (!record || record.k !== listedKeys.get(deviceId)) staleIds.push(deviceId);
  }
  if (staleIds.length === 0) return false;

  // The sessions are removed last, because a repeat finds the stale devices by them.
  await announce?.();
  const addresses = staleIds.map((deviceId) => deviceAddress(userId, deviceId));
  await forgetKeyHolders(storage, addresses);
  await storage.remove(staleIds.map((deviceId) => sessionKeyOf(userId, deviceId)));
  return true;
}
