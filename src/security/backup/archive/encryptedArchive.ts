import { useChatStore, useReactionsStore } from "../../../chatdata/chatData";
import { chatDbLazy } from "../../../chatdata/db/handle";
import { mergeServerList } from "../../../engine/chatEngine";
import { decryptFile, type EncryptedFile, encryptFile } from "../../../engine/e2ee/crypto/nativeCrypto";
import { catchUp } from "../../../engine/updates/updatesService";
import { putEncrypted } from "../../../media/transfer/blobTransfer";
import { now } from "../../../platform/clock";
import { openTextWriter, readTextChunks } from "../../../platform/files";
import type { Stay } from "../../../session/account/stay";
import type { OnBackupProgress } from "../progress";
import { type ArchiveLink, downloadArchive } from "./downloadArchive";
import { type ArchiveCounts, totalRows } from "./format";
import { createMerge } from "./mergeHistory";
import { type ArchiveSummary, readArchive, splitLines, verifyArchive } from "./readArchive";
import { removeFile, sweepArchiveFiles, withTemporaryFile } from "./temporaryFiles";
import { writeArchive } from "./writeArchive";

// The history goes from the database to an encrypted file and back. It is streamed, and never whole in memory.

const READ_CHUNK_BYTES = 262_144;

/** Whoever has built it removes its file with `discardArchive`. */
export interface EncryptedArchive extends EncryptedFile {
  counts: ArchiveCounts;
}

export interface ArchiveSource extends ArchiveLink {
  size: number;
  keyB64: string;
  iv: string;
  sha256: string;
}

export async function buildEncryptedArchive(
  stay: Stay,
  onProgress?: OnBackupProgress,
): Promise<EncryptedArchive> {
  await sweepArchiveFiles();
  return withTemporaryFile("jsonl", async (plainPath) => {
    const counts = await writePlainFile(stay, plainPath, (rows) =>
      onProgress?.({ stage: "collecting", rows }),
    );
    onProgress?.({ stage: "encrypting" });
    return { ...(await encryptFile(plainPath)), counts };
  });
}

async function writePlainFile(stay: Stay, path: string, onRows: (rows: number) => void) {
  const file = await openTextWriter(path);
  try {
    onRows(0);
    const header = { userId: stay.userId, createdAt: now() };
    return await writeArchive(stay.guard(chatDbLazy), file.write, header, onRows);
  } finally {
    await file.close();
  }
}

export async function uploadArchive(
  uploadUrl: string,
  { path, size }: EncryptedArchive,
  onProgress?: OnBackupProgress,
): Promise<void> {
  const report = (done: number, total: number) =>
    onProgress?.({ stage: "uploading", done, total: total || size });
  report(0, size);
  await putEncrypted(uploadUrl, path, report);
}

/** It never fails. */
export async function discardArchive(
  archive: Pick<EncryptedArchive, "path"> | null | undefined,
): Promise<void> {
  if (archive) await removeFile(archive.path);
}

/**
 * The whole file is verified before the first row is written, so a bad archive writes nothing. The chats appear with
 * `showImported`.
 */
export async function importEncryptedArchive(
  stay: Stay,
  source: ArchiveSource,
  onProgress?: OnBackupProgress,
): Promise<ArchiveSummary> {
  await sweepArchiveFiles();
  return withTemporaryFile("jsonl", async (plainPath) => {
    await downloadAndDecrypt(stay, source, plainPath, onProgress);
    const lines = () => splitLines(readTextChunks(plainPath, READ_CHUNK_BYTES));
    const verified = await verifyArchive(lines(), stay.userId);
    const total = totalRows(verified.counts);

    const report = (done: number) => onProgress?.({ stage: "importing", done, total });
    report(0);
    // Read later, the news of a deletion would take a chat that has been restored since.
    await catchUp("manual");
    const merge = createMerge(stay);
    const counts = await readArchive(lines(), merge, stay.userId, report);
    await merge.settle();
    return { ...verified, counts };
  });
}

export async function showImported(stay: Stay): Promise<void> {
  await stay.guard(useChatStore.getState()).rehydrate();
  // An open chat then loads its reactions anew.
  useReactionsStore.getState().clear();
  // The user may be out of some of its groups by now.
  void mergeServerList();
}

function downloadAndDecrypt(
  stay: Stay,
  source: ArchiveSource,
  plainPath: string,
  onProgress?: OnBackupProgress,
) {
  const report = (done: number, total: number) =>
    onProgress?.({ stage: "downloading", done, total: total || source.size });
  return withTemporaryFile("enc", async (encryptedPath) => {
    report(0, source.size);
    await downloadArchive(stay, source, encryptedPath, report);
    onProgress?.({ stage: "verifying" });
    await decryptFile(encryptedPath, source.keyB64, source.iv, source.sha256, plainPath);
  });
}
