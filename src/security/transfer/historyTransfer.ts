// This folder moves the history from one device of an account to another: to a linked tablet, or to a new
// primary phone. The server relays an encrypted archive, whose key is sealed to the receiver.

import { settle } from "../../engine/chatEngine";
import { isFinalFailure } from "../../engine/e2ee/errors";
import { createRetries } from "../../foundation/async/retries";
import { isRefusal } from "../../foundation/errors/errorBody";
import { getCredential, removeCredential } from "../../platform/credentialStore";
import { myUserId } from "../../session/account/myUserId";
import type { ReadyTransfer, TransferEnvelope } from "../../wire/transfer";
import {
  buildEncryptedArchive,
  discardArchive,
  importEncryptedArchive,
  uploadArchive,
} from "../backup/archive/encryptedArchive";
import type { ArchiveCounts } from "../backup/archive/format";
import { markRestoredByTransfer } from "../backup/backupService";
import type { OnBackupProgress } from "../backup/progress";
import { openFromDevice, sealForDevice } from "./transferKeys";

/** Each may fetch the whole history anew, so they have to end. The next start of the app goes on. */
const MAX_TRIES = 8;

interface Delivery {
  publicKey: string;
  getUploadUrl(size: number): Promise<{ data: { uploadUrl: string } }>;
  announce(transfer: TransferEnvelope): Promise<unknown>;
  onProgress: OnBackupProgress;
}

/** By now others must be writing to the receiver too. What they sent before that has to be in the archive. */
export async function sendHistory(userId: string, delivery: Delivery): Promise<void> {
  await settle().catch((error) => console.warn("[transfer] не всё входящее принято до архива:", error));
  const archive = await buildEncryptedArchive(userId, delivery.onProgress);
  try {
    const wrappedKey = await sealForDevice(delivery.publicKey, archive.keyB64);
    const { uploadUrl } = (await delivery.getUploadUrl(archive.size)).data;
    await uploadArchive(uploadUrl, archive, delivery.onProgress);
    await delivery.announce({ size: archive.size, iv: archive.ivB64, sha256: archive.sha256B64, wrappedKey });
  } finally {
    await discardArchive(archive);
  }
}

/** No restore from a backup is offered afterwards. */
export async function receiveHistory(
  userId: string,
  { downloadUrl, size, iv, sha256, wrappedKey }: ReadyTransfer,
  privateKey: string,
  onProgress: OnBackupProgress,
): Promise<ArchiveCounts> {
  const keyB64 = await openFromDevice(privateKey, wrappedKey);
  const counts = await importEncryptedArchive(userId, { downloadUrl, size, keyB64, iv, sha256 }, onProgress);
  await markRestoredByTransfer(userId);
  return counts;
}

/** A key that cannot be read counts as none. */
export async function readPrivateKey(service: string): Promise<string | undefined> {
  const credential = await getCredential(service).catch((error) =>
    console.warn("[transfer] ключ переноса не прочитался:", error),
  );
  return credential?.password;
}

/** It never fails. */
export function forgetPrivateKey(service: string): Promise<void> {
  return removeCredential(service).catch((error) =>
    console.warn("[transfer] ключ переноса не удалился:", error),
  );
}

/**
 * For taking in a history, which nobody asks for twice: a run that has failed is repeated. A call for a user whose run is
 * still under way joins that run.
 */
export function oneRunPerUser<T>(run: (userId: string) => Promise<T>): (userId: string) => Promise<T> {
  const running = new Map<string, Promise<T>>();
  const retries = createRetries();

  async function runUntilDone(userId: string): Promise<T> {
    for (let tries = 1; ; tries++) {
      try {
        return await run(userId);
      } catch (error) {
        const isFinal = isRefusal(error) || isFinalFailure(error);
        if (isFinal || tries === MAX_TRIES || myUserId() !== userId) throw error;
        console.warn("[transfer] историю принять не удалось, повторю:", error);
        await new Promise<void>((repeat) => retries.later(userId, repeat));
      }
    }
  }

  return (userId) => {
    const finish = () => {
      retries.forget(userId);
      running.delete(userId);
    };
    const result = running.get(userId) ?? runUntilDone(userId).finally(finish);
    running.set(userId, result);
    return result;
  };
}
