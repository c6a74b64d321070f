import { b64ToText, deriveCloudKek, textToB64, unwrapKey, wrapKey } from "./backupCrypto";
import { ensureCloudKey, readCloudKey, readPinSecret, savePinSecret } from "./keyStorage";
import { inherited, NEVER_SHOWN, type RecoveryKeyRecord } from "./recoveryKey";
import { changeRecoveryKey, parseRecoveryKeyRecord, readRecoveryKeyRecord } from "./recoveryKeyStorage";

// The phone that takes the account over goes on with its backups. Until there is one, only the old phone knows the recovery
// key that the user has written down.

export interface HandedKeys {
  /** It is absent when the account has no PIN. */
  pinSecret?: string;
  /**
   * The record, wrapped with the cloud key. Whoever relays the move could put a recovery key of their own in its place, but
   * has no cloud key.
   */
  recoveryKey?: string;
  /**
   * The record says so too, but only to a phone with the same cloud key. If whoever relays the move claims it falsely, the
   * user is not told of a new key: they could as well delete the backups.
   */
  isKeyNeverShown?: boolean;
}

/** It never fails. The chats move without the keys too, and the new phone then asks for the PIN and tells of a new key. */
export async function keysToHandOver(userId: string): Promise<HandedKeys> {
  try {
    const record = await readRecoveryKeyRecord(userId);
    const kek = await deriveCloudKek((await ensureCloudKey(userId)).key);
    return {
      pinSecret: (await readPinSecret(userId)) ?? undefined,
      recoveryKey: await wrapKey(kek, textToB64(JSON.stringify(record))),
      isKeyNeverShown: !record.mayBeWrittenDown,
    };
  } catch (error) {
    console.warn("[backup] ключи копий не переданы:", error);
    return {};
  }
}

/** It never fails. */
export async function takeOverKeys(userId: string, keys: HandedKeys): Promise<void> {
  const warn = (error: unknown) => console.warn("[backup] ключи копий не приняты:", error);
  if (keys.pinSecret) await savePinSecret(userId, keys.pinSecret).catch(warn);
  const record = keys.recoveryKey && (await openRecord(userId, keys.recoveryKey).catch(warn));
  const given = record || (keys.isKeyNeverShown && NEVER_SHOWN);
  if (given) await changeRecoveryKey(userId, inherited(given)).catch(warn);
}

/** A phone with another cloud key cannot open it, and will tell the user of a new recovery key if they may have one. */
async function openRecord(userId: string, wrapped: string): Promise<RecoveryKeyRecord | undefined> {
  const cloudKey = await readCloudKey(userId);
  if (!cloudKey) return undefined;
  return parseRecoveryKeyRecord(b64ToText(await unwrapKey(await deriveCloudKek(cloudKey), wrapped)));
}
