import { useChatStore } from "../../chatdata/chatData";
import type { OutgoingMediaRow, PreparedMedia } from "../../chatdata/model/outgoingMedia";
import { withoutAbsent } from "../../content/envelope/members";
import type { MediaDescriptor, MediaThumb } from "../../content/envelope/payloads";
import { encryptFile, encryptFileWithKey } from "../../engine/e2ee/crypto/nativeCrypto";
import { diagLog } from "../../foundation/diagnostics/diagLog";
import { now as currentTime } from "../../platform/clock";
import { cacheDir, exists, list } from "../../platform/files";
import { removeTemp } from "../mediaFiles";
import { fractionOf, putEncrypted, type RegisterAbort } from "../transfer/blobTransfer";
import { chatMediaApi } from "../transfer/chatMediaApi";
import type { OnFraction } from "./queueDeps";
import { QueueFatalError } from "./queueErrors";
import { requireStored } from "./requireStored";

/** The name of an encrypted copy begins with the time at which it was made. */
const ENCRYPTED_COPY = /^(\d+)-[0-9a-f-]+\.enc$/;
/** A younger copy may belong to a transfer that is still running. */
const ENCRYPTED_COPY_LIFE_MS = 60 * 60 * 1000;

/** Every attempt encrypts anew, under a fresh key. The message gets its descriptor at the very end. */
export async function uploadOutgoing(
  row: OutgoingMediaRow,
  prepared: PreparedMedia,
  onProgress: OnFraction,
  registerAbort: RegisterAbort,
): Promise<void> {
  const { conversationId, randomId } = row;
  // The file goes when its chat is deleted. Trying again would hold back that chat's new media for a day.
  if (!(await exists(prepared.localPath))) throw new QueueFatalError("MEDIA_SOURCE_MISSING");
  const { path, keyB64, ivB64, sha256B64, size } = await encryptFile(prepared.localPath);
  try {
    const { data: slot } = await chatMediaApi.uploadMedia({ conversationId, randomId, size });
    const startedAt = currentTime();
    onProgress(0);
    await putEncrypted(
      slot.uploadUrl,
      path,
      (sent, total) => onProgress(fractionOf(sent, total)),
      registerAbort,
    );
    diagLog("media", `загружено blobId=${slot.blobId} size=${size}Б elapsed=${currentTime() - startedAt}мс`);

    const media: MediaDescriptor = {
      mediaKind: row.mediaKind,
      blobId: slot.blobId,
      key: keyB64,
      iv: ivB64,
      sha256: sha256B64,
      mime: prepared.mime,
      size,
      expiresAt: slot.blobExpiresAt || undefined,
      fileName: row.pick.fileName || undefined,
      width: prepared.width,
      height: prepared.height,
      durationMs: prepared.durationMs,
      waveform: prepared.waveform,
      blurhash: prepared.blurhash,
      thumb: await uploadPoster(row, prepared, keyB64, registerAbort),
    };
    useChatStore.getState().attachMediaMeta(row.msgId, withoutAbsent(media));
    await requireStored(row, (stored) => stored.media?.key === keyB64);
  } finally {
    await removeTemp(path);
  }
}

/** Only the rows of videos have an id for a poster. */
async function uploadPoster(
  { conversationId, thumbRandomId: randomId }: OutgoingMediaRow,
  { thumbPath }: PreparedMedia,
  keyB64: string,
  registerAbort: RegisterAbort,
): Promise<MediaThumb | undefined> {
  if (!thumbPath || !randomId) return undefined;
  const { path, ivB64, sha256B64, size } = await encryptFileWithKey(thumbPath, keyB64);
  try {
    const { data: slot } = await chatMediaApi.uploadMedia({ conversationId, randomId, size });
    await putEncrypted(slot.uploadUrl, path, undefined, registerAbort);
    return { blobId: slot.blobId, iv: ivB64, sha256: sha256B64, size };
  } finally {
    await removeTemp(path);
  }
}

/** Deletes the encrypted copies that interrupted uploads have left behind. */
export async function sweepQueueTempFiles(now = currentTime()): Promise<void> {
  for (const { name, path } of await list(cacheDir)) {
    const madeAt = Number(ENCRYPTED_COPY.exec(name)?.[1]);
    if (now - madeAt > ENCRYPTED_COPY_LIFE_MS) await removeTemp(path);
  }
}
