import { moveReplacing } from "../../chatdata/files/mediaDirectory";
import { decryptFile } from "../../engine/e2ee/crypto/nativeCrypto";
import { cacheDir } from "../../platform/files";
import { removeTemp } from "../mediaFiles";
import { fetchToFile, type TransferProgress } from "../transfer/blobTransfer";
import { chatMediaApi } from "../transfer/chatMediaApi";

interface BlobOrder {
  blob: { blobId: string; key: string; iv: string; sha256: string };
  maxBytes: number;
  /** A safe name, without its ending, for the two temporary files. */
  tempName: string;
  target: string;
  onProgress?: TransferProgress;
}

/** The target gets only a file that has passed its checks, and no temporary file outlives the attempt. */
export async function fetchBlob({ blob, maxBytes, tempName, target, onProgress }: BlobOrder): Promise<void> {
  const encrypted = `${cacheDir}/${tempName}.enc`;
  const decrypted = `${cacheDir}/${tempName}.dec`;
  try {
    const { data } = await chatMediaApi.getMediaUrl(blob.blobId);
    onProgress?.(0, 0);
    await fetchToFile(data.downloadUrl, encrypted, onProgress, maxBytes);
    await decryptFile(encrypted, blob.key, blob.iv, blob.sha256, decrypted);
    await moveReplacing(decrypted, target);
  } finally {
    await Promise.all([removeTemp(encrypted), removeTemp(decrypted)]);
  }
}
