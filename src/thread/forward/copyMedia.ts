/*
 * Gives a forwarded message media of its own. The server is first asked for a new blob id for the
 * file and, if there is one, for its thumbnail; only then are the local files copied to paths
 * built from the new message's id. A failed blob request rejects the whole call, whereas a failed
 * file copy merely leaves its path undefined.
 */
import { ensureMediaDir, mediaPathFor, thumbPathFor } from "../../chatdata/files/mediaDirectory";
import type { LocalMedia } from "../../chatdata/model/message";
import type { MediaDescriptor } from "../../content/envelope/payloads";
import { extForMime } from "../../media/mediaFiles";
import { sweptIfWiped } from "../../media/stillWanted";
import { chatMediaApi } from "../../media/transfer/chatMediaApi";
import { copy, exists } from "../../platform/files";

type MediaWithFiles = LocalMedia & { media: MediaDescriptor };

/** The server copies the ciphertext, so the key stays the same and nothing is uploaded again. */
export async function copyMedia(
  source: MediaWithFiles,
  conversationId: string,
  msgId: string,
): Promise<MediaWithFiles> {
  const withCopiedBlob = async <Blob extends { blobId: string }>(blob: Blob): Promise<Blob> => ({
    ...blob,
    blobId: (await chatMediaApi.forwardMedia(blob.blobId, conversationId)).data.blobId,
  });
  const media = await withCopiedBlob(source.media);
  // The spread made `media` a new object, so this assignment leaves the source message's
  // descriptor with its own thumbnail.
  if (media.thumb) media.thumb = await withCopiedBlob(media.thumb);

  async function copyFile(from: string | undefined, to: string): Promise<string | undefined> {
    try {
      if (!from || !(await exists(from))) return undefined;
      await ensureMediaDir(conversationId);
      await sweptIfWiped(() => copy(from, to));
      return to;
    } catch (error) {
      console.warn("[chat] файл для пересылки не скопирован:", error);
      return undefined;
    }
  }
  const mediaPath = await copyFile(
    source.mediaPath,
    await mediaPathFor(conversationId, msgId, extForMime(media.mime)),
  );
  const mediaThumbPath = await copyFile(source.mediaThumbPath, await thumbPathFor(conversationId, msgId));
  // The state follows the main file alone: a copied thumbnail without its video still gives
  // "missing".
  return { media, mediaPath, mediaThumbPath, mediaState: mediaPath ? "local" : "missing" };
}
