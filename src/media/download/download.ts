// This folder turns a received media message into a decrypted file on the device.
// The bubbles follow it through the message's media state and the progress store.

import { useChatStore } from "../../chatdata/chatData";
import { chatDbLazy } from "../../chatdata/db/handle";
import { ensureMediaDir, mediaPathFor, thumbPathFor } from "../../chatdata/files/mediaDirectory";
import { safeName } from "../../chatdata/files/safeName";
import {
  type ChatMessage,
  isMediaGone,
  isSameMessage,
  type MediaState,
  type MessageAddress,
  mediaAddress,
} from "../../chatdata/model/message";
import type { MediaDescriptor, MediaThumb } from "../../content/envelope/payloads";
import { bestEffort } from "../../foundation/async/bestEffort";
import { diagLog } from "../../foundation/diagnostics/diagLog";
import { ApiErrorCode, errorCodeOf } from "../../foundation/errors/errorBody";
import { now } from "../../platform/clock";
import { exportNameOf, exportToGalleryIfEnabled } from "../galleryExport";
import { extForMime, removeTemp } from "../mediaFiles";
import { buildLocalPreview } from "../prepare/preview";
import { sweptIfWiped, watchWanted } from "../stillWanted";
import { fractionOf } from "../transfer/blobTransfer";
import { useMediaProgressStore } from "../transfer/progressStore";
import { downloadLimitBytes, isBlobExpired, shouldDownloadOnShow } from "./downloadRules";
import { fetchBlob } from "./fetchBlob";

export { shouldAutoDownload } from "./downloadRules";

type IsWanted = () => Promise<boolean>;

const inFlightKeys = new Set<string>();
const lastFailureAt = new Map<MessageAddress, number>();
const mediaLockTails = new Map<MessageAddress, Promise<unknown>>();

const fileKey = (message: ChatMessage) => `media:${mediaAddress(message)}`;
const thumbKey = (message: ChatMessage) => `thumb:${mediaAddress(message)}`;

/** Ends in "downloaded", "failed", "expired" or "deleted". A file that is there already is fetched again. */
export async function downloadMedia(message: ChatMessage): Promise<void> {
  const { media } = message;
  if (!media || isMediaGone(currentMediaState(message)) || inFlightKeys.has(fileKey(message))) return;
  if (isBlobExpired(media, now())) return setState(message, "expired");
  const download = inTurn(fileKey(message), message, (isWanted) =>
    downloadMediaLocked(message, media, isWanted),
  );
  setState(message, "downloading");
  await download;
}

/** A poster that fails is only logged. */
export async function downloadThumb(message: ChatMessage): Promise<void> {
  const { thumb, key = "" } = message.media ?? {};
  if (!thumb || isMediaGone(currentMediaState(message)) || inFlightKeys.has(thumbKey(message))) return;
  await inTurn(thumbKey(message), message, (isWanted) =>
    downloadThumbLocked(message, { ...thumb, key }, isWanted),
  );
}

/** Takes up an interrupted or failed automatic download when its message comes on screen. */
export function ensureMediaShown(message: ChatMessage): void {
  const { media, msgId } = message;
  if (!media) return;
  const isDue = shouldDownloadOnShow({
    media,
    state: currentMediaState(message),
    inFlight: inFlightKeys.has(fileKey(message)),
    lastFailedAt: lastFailureAt.get(mediaAddress(message)),
    now: now(),
  });
  if (isDue) bestEffort(downloadMedia(message), `[media] докачка при показе ${msgId} не удалась:`);
}

async function downloadMediaLocked(message: ChatMessage, media: MediaDescriptor, isWanted: IsWanted) {
  const { conversationId, msgId } = message;
  const address = mediaAddress(message);
  const { setProgress, clearProgress } = useMediaProgressStore.getState();
  const startedAt = now();
  try {
    const name = await storedNameOf(message);
    await ensureMediaDir(conversationId);
    const target = await mediaPathFor(conversationId, name, extForMime(media.mime));
    await fetchBlob({
      blob: media,
      maxBytes: downloadLimitBytes(media.size),
      tempName: `dl-${safeName(address)}`,
      target,
      onProgress: (done, total) => setProgress(address, fractionOf(done, total)),
    });
    diagLog(
      "media",
      `скачано+расшифровано blobId=${media.blobId} size=${media.size}Б elapsed=${now() - startedAt}мс`,
    );

    // A preview is written into the active account's directory, where this message may have one already.
    const preview = (await isWanted())
      ? await buildLocalPreview(media.mediaKind, target, conversationId, name)
      : undefined;
    if (await isWanted()) {
      await exportToGalleryIfEnabled(media.mediaKind, target, exportNameOf(msgId, media), media.mime);
    }
    if (await isWanted()) setState(message, "downloaded", target, preview?.path);
    else await Promise.all([removeTemp(target), removeTemp(preview?.path)]);
    lastFailureAt.delete(address);
  } catch (error) {
    const outcome = outcomeOf(error);
    console.warn(`[media] скачивание ${msgId} не удалось (${outcome}):`, error);
    if (outcome === "failed") lastFailureAt.set(address, now());
    if (await isWanted()) setState(message, outcome);
  } finally {
    clearProgress(address);
  }
}

async function downloadThumbLocked(
  message: ChatMessage,
  blob: MediaThumb & { key: string },
  isWanted: IsWanted,
) {
  const { conversationId, msgId } = message;
  try {
    await ensureMediaDir(conversationId);
    const target = await thumbPathFor(conversationId, await storedNameOf(message));
    const tempName = `dl-thumb-${safeName(mediaAddress(message))}`;
    await fetchBlob({ blob, maxBytes: downloadLimitBytes(), tempName, target });
    if (await isWanted()) setState(message, currentMediaState(message) ?? "missing", undefined, target);
    else await removeTemp(target);
  } catch (error) {
    console.warn(`[media] скачивание постера ${msgId} не удалось:`, error);
  }
}

/** The file and the poster of one message are never fetched at once; different messages are. */
async function inTurn(key: string, message: ChatMessage, task: (isWanted: IsWanted) => Promise<void>) {
  const address = mediaAddress(message);
  const isWanted = watchWanted(message);
  const run = sweptIfWiped(() => Promise.resolve(mediaLockTails.get(address)).then(() => task(isWanted)));
  const tail = Promise.allSettled([run]);
  inFlightKeys.add(key);
  mediaLockTails.set(address, tail);
  try {
    await run;
  } finally {
    inFlightKeys.delete(key);
    if (mediaLockTails.get(address) === tail) mediaLockTails.delete(address);
  }
}

/**
 * Senders choose their message ids. One who takes another's id, or spells out the digest by which a file is
 * named, must not replace that file, so such a message's files are named by its whole address.
 */
async function storedNameOf(message: ChatMessage): Promise<string> {
  const { conversationId, senderId, msgId } = message;
  const looksLikeDigest = safeName(msgId).startsWith("x-");
  const isContested =
    looksLikeDigest || (await chatDbLazy.isIdOfAnotherSender(conversationId, senderId, msgId));
  return isContested ? mediaAddress(message) : msgId;
}

/** The record that a caller holds may be older than what the store knows. */
function currentMediaState(message: ChatMessage): MediaState | undefined {
  const { mediaPatches, messages } = useChatStore.getState();
  return (
    mediaPatches[mediaAddress(message)]?.mediaState ??
    messages[message.conversationId]?.find((loaded) => isSameMessage(loaded, message))?.mediaState ??
    message.mediaState
  );
}

function setState(message: ChatMessage, state: MediaState, path?: string, thumbPath?: string): void {
  const { conversationId, senderId, msgId } = message;
  useChatStore.getState().setMediaState(conversationId, senderId, msgId, state, path, thumbPath);
}

function outcomeOf(error: unknown): MediaState {
  const code = errorCodeOf(error);
  if (code === ApiErrorCode.ChatMediaDeleted) return "deleted";
  return code === ApiErrorCode.ChatMediaNotFound ? "expired" : "failed";
}
