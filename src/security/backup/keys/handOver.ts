import { b64ToText, deriveCloudKek, textToB64, unwrapKey, wrapKey } from "./backupCrypto";
import { ensureCloudKey, readCloudKey, readPinSecret, savePinSecret } from "./keyStorage";
import { inherited } from "./recoveryKey";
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
}

/** It never fails. The chats move without the keys too, and the new phone then asks for the PIN and tells of a new key. */
export async function keysToHandOver(userId: string): Promise<HandedKeys> {
  try {
    const record = textToB64(JSON.stringify(await readRecoveryKeyRecord(userId)));
    const kek = await deriveCloudKek((await ensureCloudKey(userId)).key);
    return {
      pinSecret: (await readPinSecret(userId)) ?? undefined,
      recoveryKey: await wrapKey(kek, record),
    };
  } catch (error) {
    console.warn("[backup] ключи копий не переданы:", error);
    return {};
  }
}

/** It never fails. */
export async function takeOverKeys(userId: string, { pinSecret, recoveryKey }: HandedKeys): Promise<void> {
  const warn = (error: unknown) => console.warn("[backup] ключи копий не приняты:", error);
  if (pinSecret) await savePinSecret(userId, pinSecret).catch(warn);
  if (recoveryKey) await takeOverRecoveryKey(userId, recoveryKey).catch(warn);
}

/** A phone with another cloud key cannot open it, and will tell the user of a new recovery key. */
async function takeOverRecoveryKey(userId: string, wrapped: string): Promise<void> {
  const cloudKey = await readCloudKey(userId);
  if (!cloudKey) return;
  const record = b64ToText(await unwrapKey(await deriveCloudKek(cloudKey), wrapped));
  await changeRecoveryKey(userId, inherited(parseRecoveryKeyRecord(record)));
}
