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
import { createRetries } from "../../foundation/async/retries";
import { diagLog } from "../../foundation/diagnostics/diagLog";
import { ApiErrorCode, errorCodeOf, errorStatusOf } from "../../foundation/errors/errorBody";
import { nativeCodeOf } from "../../foundation/errors/errorMessage";
import { now } from "../../platform/clock";
import { isAxiosError } from "../../platform/http";
import { perStay } from "../../session/account/stay";
import { exportNameOf, exportToGalleryIfEnabled } from "../galleryExport";
import { extForMime, removeTemp } from "../mediaFiles";
import { buildLocalPreview } from "../prepare/preview";
import { sweptIfWiped, watchWanted } from "../stillWanted";
import { fractionOf } from "../transfer/blobTransfer";
import { isLongTransfer } from "../transfer/longTransfer";
import { useMediaProgressStore } from "../transfer/progressStore";
import { downloadInTurn, isDownloading } from "./downloadQueue";
import {
  downloadLimitBytes,
  isBlobExpired,
  shouldDownloadOnShow,
  type Turn,
  type Wish,
} from "./downloadRules";
import { fetchBlob } from "./fetchBlob";

export { shouldAutoDownload } from "./downloadRules";

type IsWanted = () => Promise<boolean>;
/** Answers the failure that it has dealt with, if there was one. */
type Fetch = (isWanted: IsWanted) => Promise<unknown>;

const TRANSFER_FAILURES: readonly string[] = ["NETWORK", "TIMEOUT", "REFUSED"];

const lastFailureAt = new Map<MessageAddress, number>();
const retriesOfStay = perStay(createRetries);

const fileKey = (message: ChatMessage) => `media:${mediaAddress(message)}`;
const thumbKey = (message: ChatMessage) => `thumb:${mediaAddress(message)}`;

/** Ends in "downloaded", "failed", "expired" or "deleted". A file that is there already is fetched again. */
export async function downloadMedia(message: ChatMessage, wish: Wish = "tapped"): Promise<void> {
  const { media } = message;
  if (!media || isMediaGone(currentMediaState(message))) return;
  if (isBlobExpired(media, now())) return setState(message, "expired");
  const key = fileKey(message);
  // What waits by itself keeps its badge, so that a tap can still bring it forward.
  if (wish === "tapped" && !isDownloading(key)) setState(message, "downloading");
  const turn = { key, address: mediaAddress(message), wish, isLong: isLongTransfer(media.size) };
  await takeTurn(turn, message, (isWanted) => fetchMedia(message, media, isWanted));
}

/** A poster that fails is only logged. */
export async function downloadThumb(message: ChatMessage, wish: Wish = "shown"): Promise<void> {
  const { thumb, key = "" } = message.media ?? {};
  if (!thumb || isMediaGone(currentMediaState(message))) return;
  const turn = { key: thumbKey(message), address: mediaAddress(message), wish, isLong: false };
  await takeTurn(turn, message, (isWanted) => fetchThumb(message, { ...thumb, key }, isWanted));
}

/** Takes up an interrupted or failed automatic download when its message comes on screen. */
export function ensureMediaShown(message: ChatMessage): void {
  const { media, msgId } = message;
  if (!media) return;
  const isDue = shouldDownloadOnShow({
    media,
    state: currentMediaState(message),
    inFlight: isDownloading(fileKey(message)),
    lastFailedAt: lastFailureAt.get(mediaAddress(message)),
    now: now(),
  });
  if (isDue) bestEffort(downloadMedia(message, "shown"), `[media] докачка при показе ${msgId} не удалась:`);
}

/** What got no answer is asked for again until there is one, or until nobody wants it. */
function takeTurn(turn: Omit<Turn, "order">, message: ChatMessage, fetch: Fetch): Promise<void> {
  const { key } = turn;
  const isWanted = watchWanted(message);
  const retries = retriesOfStay();
  const attempt = (): Promise<void> =>
    downloadInTurn(turn, async () => {
      const failure = (await isWanted()) && (await sweptIfWiped(() => fetch(isWanted)));
      if (isUnanswered(failure)) retries.later(key, () => bestEffort(attempt()));
      else retries.forget(key);
    });
  return attempt();
}

async function fetchMedia(
  message: ChatMessage,
  media: MediaDescriptor,
  isWanted: IsWanted,
): Promise<unknown> {
  const { conversationId, msgId } = message;
  const address = mediaAddress(message);
  const { setProgress, clearProgress } = useMediaProgressStore.getState();
  const startedAt = now();
  if (currentMediaState(message) !== "downloading") setState(message, "downloading");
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
    return undefined;
  } catch (error) {
    const outcome = outcomeOf(error);
    console.warn(`[media] скачивание ${msgId} не удалось (${outcome}):`, error);
    if (outcome === "failed") lastFailureAt.set(address, now());
    if (await isWanted()) setState(message, outcome);
    return error;
  } finally {
    clearProgress(address);
  }
}

async function fetchThumb(
  message: ChatMessage,
  blob: MediaThumb & { key: string },
  isWanted: IsWanted,
): Promise<unknown> {
  const { conversationId, msgId } = message;
  try {
    await ensureMediaDir(conversationId);
    const target = await thumbPathFor(conversationId, await storedNameOf(message));
    const tempName = `dl-thumb-${safeName(mediaAddress(message))}`;
    await fetchBlob({ blob, maxBytes: downloadLimitBytes(), tempName, target });
    if (await isWanted()) setState(message, currentMediaState(message) ?? "missing", undefined, target);
    else await removeTemp(target);
    return undefined;
  } catch (error) {
    console.warn(`[media] скачивание постера ${msgId} не удалось:`, error);
    return error;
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

/** The server did not answer, or was out of order. Any other failure would only repeat itself. */
function isUnanswered(error: unknown): boolean {
  const status = errorStatusOf(error);
  if (status !== undefined) return status >= 500;
  return isAxiosError(error) || TRANSFER_FAILURES.includes(nativeCodeOf(error) ?? "");
}
