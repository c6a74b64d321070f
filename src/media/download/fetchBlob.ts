import { moveReplacing } from "../../chatdata/files/mediaDirectory";
import { decryptFile } from "../../engine/e2ee/crypto/nativeCrypto";
import { cacheDir } from "../../platform/files";
import { onSignOut } from "../../session/account/stay";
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

const cancels = new Set<() => void>();

// A download that outlasted its stay would hold a place, and the line, of whoever signs in next.
onSignOut(() => {
  for (const cancel of cancels) cancel();
});

/** The target gets only a file that has passed its checks, and no temporary file outlives the attempt. */
export async function fetchBlob({ blob, maxBytes, tempName, target, onProgress }: BlobOrder): Promise<void> {
  const encrypted = `${cacheDir}/${tempName}.enc`;
  const decrypted = `${cacheDir}/${tempName}.dec`;
  let cancel = () => {};
  const registerAbort = (abort: () => void) => {
    cancel = abort;
    cancels.add(cancel);
  };
  try {
    const { data } = await chatMediaApi.getMediaUrl(blob.blobId);
    onProgress?.(0, 0);
    await fetchToFile(data.downloadUrl, encrypted, { onProgress, maxBytes, registerAbort });
    await decryptFile(encrypted, blob.key, blob.iv, blob.sha256, decrypted);
    await moveReplacing(decrypted, target);
  } finally {
    cancels.delete(cancel);
    await Promise.all([removeTemp(encrypted), removeTemp(decrypted)]);
  }
}
