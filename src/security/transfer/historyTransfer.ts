// This folder moves the history from one device of an account to another: to a linked tablet, or to a new
// primary phone. The server relays an encrypted archive, whose key is sealed to the receiver.

import { chatWriter } from "../../chatdata/chatData";
import { chatDbLazy } from "../../chatdata/db/handle";
import { settle } from "../../engine/chatEngine";
import { getCredential, removeCredential } from "../../platform/credentialStore";
import type { Stay } from "../../session/account/stay";
import type { ReadyTransfer, TransferEnvelope } from "../../wire/transfer";
import {
  buildEncryptedArchive,
  discardArchive,
  importEncryptedArchive,
  showImported,
  uploadArchive,
} from "../backup/archive/encryptedArchive";
import type { ArchiveCounts } from "../backup/archive/format";
import { takeOverKeys } from "../backup/keys/handOver";
import type { OnBackupProgress } from "../backup/progress";
import { markRestoredByTransfer } from "../backup/restoreQuestion";
import {
  addSuccession,
  openFromDevice,
  openSuccession,
  type Succession,
  sealForDevice,
} from "./transferKeys";

interface Delivery {
  publicKey: string;
  /** Only a phone that takes over the backups gets it. */
  succession?: Succession;
  getUploadUrl(size: number): Promise<{ data: { uploadUrl: string } }>;
  announce(transfer: TransferEnvelope): Promise<unknown>;
  onProgress: OnBackupProgress;
}

/** By now others must be writing to the receiver too. What they sent before that has to be in the archive. */
export async function sendHistory(stay: Stay, delivery: Delivery): Promise<void> {
  await settle().catch((error) => console.warn("[transfer] не всё входящее принято до архива:", error));
  const archive = await buildEncryptedArchive(stay, delivery.onProgress);
  try {
    const { publicKey, succession } = delivery;
    const sealedKey = await sealForDevice(publicKey, archive.keyB64);
    const wrappedKey = succession ? await addSuccession(publicKey, sealedKey, succession) : sealedKey;
    const { uploadUrl } = (await delivery.getUploadUrl(archive.size)).data;
    await uploadArchive(uploadUrl, archive, delivery.onProgress);
    await delivery.announce({ size: archive.size, iv: archive.ivB64, sha256: archive.sha256B64, wrappedKey });
  } finally {
    await discardArchive(archive);
  }
}

interface Arrival {
  transfer: ReadyTransfer;
  /** Asks the server for it once more, which gives a new address. */
  findAgain(): Promise<ReadyTransfer | undefined>;
  privateKey: string;
  onProgress: OnBackupProgress;
}

/** No restore from a backup is offered afterwards, unless the sender still owed an answer to that. */
export async function receiveHistory(
  stay: Stay,
  { transfer, findAgain, privateKey, onProgress }: Arrival,
): Promise<ArchiveCounts> {
  const { wrappedKey, ...archive } = transfer;
  const source = {
    ...archive,
    keyB64: await openFromDevice(privateKey, wrappedKey),
    async renewUrl() {
      const found = await findAgain();
      return found?.sha256 === transfer.sha256 ? found.downloadUrl : undefined;
    },
  };
  const { counts, createdAt } = await importEncryptedArchive(stay, source, onProgress);
  await repeatDeletions(stay, createdAt);
  await showImported(stay);
  const { hasOwnHistory, ...keys } = await openSuccession(privateKey, wrappedKey);
  await takeOverKeys(stay.userId, keys);
  if (hasOwnHistory) await markRestoredByTransfer(stay);
  return counts;
}

/**
 * A deleted chat comes back from a backup, but not with the history of another device. One that had been deleted before
 * that was sent, and is in it all the same, was restored in between.
 */
async function repeatDeletions(stay: Stay, since: number): Promise<void> {
  const writer = stay.guard(chatWriter);
  for (const { id, deletedAt } of await stay.guard(chatDbLazy).deletionsSince(since))
    await writer.removeConversation(id, deletedAt);
}

/** Fails when the key cannot be read now: without it, the history that waits for this device would be given up. */
export async function readPrivateKey(service: string): Promise<string | undefined> {
  return (await getCredential(service))?.password;
}

/** It never fails. */
export function forgetPrivateKey(service: string): Promise<void> {
  return removeCredential(service).catch((error) =>
    console.warn("[transfer] ключ переноса не удалился:", error),
  );
}
