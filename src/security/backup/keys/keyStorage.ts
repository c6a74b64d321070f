import { CloudKey } from "../../../platform/cloudKey";
import { getCredential, removeCredential, setCredential } from "../../../platform/credentialStore";
import { randomKeyB64 } from "./backupCrypto";

// Three keys guard an account's backups. The cloud key follows the user through the platform's account, the
// PIN secret is given out by the server for the right PIN, and the recovery key (`recoveryKeyStorage.ts`) is written
// down by the user. They outlive a sign-out and a wipe. A read that failed is never a reason to make a key anew.

export type CloudKeyStatus = "synced" | "noScreenLock" | "unavailable";

export interface EnsuredCloudKey {
  key: string;
  /** The key lies in a store that reaches the user's next phone. */
  synced: boolean;
  status: CloudKeyStatus;
}

type KeyKind = "ck" | "ck-refused" | "pin";

const serviceOf = (kind: KeyKind, userId: string) => `com.dozezer.backup.${kind}.${userId}`;

function warnOf(what: string) {
  return (error: unknown) => {
    console.warn(`[backup] ${what}:`, error);
    return null;
  };
}

async function loadLocal(kind: KeyKind, userId: string): Promise<string | null> {
  return (await getCredential(serviceOf(kind, userId)))?.password ?? null;
}

const readLocal = (kind: KeyKind, userId: string) =>
  loadLocal(kind, userId).catch(warnOf("ключ не прочитался"));

const saveLocal = (kind: KeyKind, userId: string, key: string) =>
  setCredential(serviceOf(kind, userId), kind, key);

async function deleteLocal(kind: KeyKind, userId: string): Promise<void> {
  await removeCredential(serviceOf(kind, userId)).catch(warnOf("ключ не удалился"));
}

async function ensureLocal(kind: KeyKind, userId: string): Promise<string> {
  const stored = await loadLocal(kind, userId);
  if (stored) return stored;
  const key = randomKeyB64();
  await saveLocal(kind, userId, key);
  return key;
}

export async function cloudKeyStatus(): Promise<CloudKeyStatus> {
  const cloud = CloudKey.get();
  const warn = warnOf("облачное хранилище ключа не ответило");
  if (!cloud || !(await cloud.isAvailable().catch(warn))) return "unavailable";
  return (await cloud.isEndToEndEncrypted().catch(warn)) ? "synced" : "noScreenLock";
}

/** A key that had to stay on the phone moves into the platform's store as soon as that takes it. */
export async function ensureCloudKey(userId: string): Promise<EnsuredCloudKey> {
  const status = await cloudKeyStatus();
  const onPhoneOnly = (key: string) => ({ key, synced: false, status });
  const cloud = CloudKey.get();
  if (!cloud || status === "unavailable") return onPhoneOnly(await ensureLocal("ck", userId));

  let stored: string | null;
  try {
    stored = await cloud.read(userId);
  } catch (error) {
    // The store may hold the key of all backups, so nothing is written over it.
    const local = await readLocal("ck", userId);
    if (!local) throw error;
    return onPhoneOnly(local);
  }

  const key = stored ?? (await loadLocal("ck", userId)) ?? randomKeyB64();
  try {
    await cloud.write(userId, key);
  } catch (error) {
    console.warn("[backup] облачный ключ не записался — храню локально:", error);
    await saveLocal("ck", userId, key);
    return onPhoneOnly(key);
  }
  await deleteLocal("ck", userId);
  return { key, synced: status === "synced", status };
}

/** Fails when the stores do: the user must not be sent for the recovery key only because another cannot be read just now. */
export async function readCloudKey(userId: string): Promise<string | null> {
  const cloud = CloudKey.get();
  if (!cloud || (await cloudKeyStatus()) === "unavailable") return loadLocal("ck", userId);
  try {
    return (await cloud.read(userId)) ?? (await loadLocal("ck", userId));
  } catch (error) {
    const local = await readLocal("ck", userId);
    if (!local) throw error;
    return local;
  }
}

/** Another phone has wrapped the backup with a cloud key of its own. The mark tells that backup's wraps from later ones. */
export const noteCloudKeyRefused = (userId: string, mark: string) => saveLocal("ck-refused", userId, mark);
export const isCloudKeyRefused = async (userId: string, mark: string) =>
  (await readLocal("ck-refused", userId)) === mark;

export const readPinSecret = (userId: string) => loadLocal("pin", userId);
export const savePinSecret = (userId: string, key: string) => saveLocal("pin", userId, key);
export const deletePinSecret = (userId: string) => deleteLocal("pin", userId);
