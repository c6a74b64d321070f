/*
 * Turns a queued row into the one file that will be uploaded, together with the details that
 * describe it. The file is first put at its place in the conversation's directory by a move, a
 * copy or a compression, and that copy, not the source, is then measured and previewed. Until the
 * chat store is told of the paths, a message that is no longer wanted has its files cleared away;
 * after that they belong to the message. A QueueFatalError ends the row's attempts, while other
 * errors go to the engine, which decides whether to try again.
 */
import { useChatStore } from "../../chatdata/chatData";
import {
  ensureMediaDir,
  mediaPathFor,
  moveReplacing,
  removeMediaFile,
} from "../../chatdata/files/mediaDirectory";
import type { MediaPick, OutgoingMediaRow, PreparedMedia } from "../../chatdata/model/outgoingMedia";
import { withoutAbsent } from "../../content/envelope/members";
import { isVideoKind } from "../../content/envelope/payloads";
import { diagLog } from "../../foundation/diagnostics/diagLog";
import { nativeCodeOf } from "../../foundation/errors/errorMessage";
import { copy, exists, stat } from "../../platform/files";
import { measureImage } from "../../platform/images";
import { myUserId } from "../../session/account/myUserId";
import { currentStay } from "../../session/account/stay";
import { accountLimitBytes, isOverAccountLimit, MediaTooLargeError } from "../limits";
import { extForMime, removeTemp } from "../mediaFiles";
import { computeWaveformForEnvelope, toEnvelopeLevels } from "../prepare/audioAnalysis";
import { compressPhotoForSend } from "../prepare/photo";
import { buildLocalPreview, encodePhotoBlurhash } from "../prepare/preview";
import { compressVideoForSend, videoDimensions, videoLimitsFromStore } from "../prepare/video";
import { watchWanted } from "../stillWanted";
import type { RegisterAbort } from "../transfer/blobTransfer";
import type { OnFraction } from "./queueDeps";
import { QueueFatalError, UNPREPARABLE } from "./queueErrors";
import { requireStored } from "./requireStored";

type Size = Pick<MediaPick, "width" | "height">;

/** Makes the file that will be sent, in the conversation's media directory, and all that describes it. */
export async function prepareOutgoing(
  row: OutgoingMediaRow,
  onProgress: OnFraction,
  registerAbort: RegisterAbort,
): Promise<PreparedMedia> {
  const { conversationId, msgId, mediaKind, pick } = row;
  // The stay and the sender are read before the first await, so they are those under which the
  // work began, even if a sign-out comes during a long compression.
  const stay = currentStay();
  const senderId = myUserId();
  const isWanted = watchWanted({ conversationId, senderId, msgId });
  // Photos are always re-encoded, so one picked as image/png is still named and sent as
  // image/jpeg.
  const mime = mediaKind === "photo" ? "image/jpeg" : pick.mime;
  // A repeated attempt on the same row has to arrive at the same path: makeLocalCopy looks there
  // when the source is gone.
  const localPath = await mediaPathFor(conversationId, msgId, extForMime(mime));

  const copied = await makeLocalCopy(row, localPath, onProgress, registerAbort);
  // A video that is merely moved or copied reports no progress of its own, so the full fraction is
  // given here for both ways.
  if (mediaKind === "video") onProgress(1);
  const { size } = await stat(localPath);
  const preview = await buildLocalPreview(mediaKind, localPath, conversationId, msgId);
  const { width, height } = (isVideoKind(mediaKind) ? videoDimensions(copied, preview) : copied) ?? {};
  const blurhash = preview && (await encodePhotoBlurhash(preview.path));
  const waveform = await waveformOf(row, localPath);

  // Asked after all the slow work, with no await between a positive answer and the store write
  // below, so nothing can slip in between the two.
  if (!(await isWanted())) {
    await removeTemp(preview?.path);
    // After a sign-out the row is still in its owner's queue, which may need the copy.
    if (!stay.isOver) await removeMediaFile(localPath);
    throw new QueueFatalError("MEDIA_META_MISSING");
  }
  // From here on the files are the message's and go when it goes, even if it turns out too large.
  useChatStore.getState().setMediaState(conversationId, senderId, msgId, "local", localPath, preview?.path);
  await requireStored(row, ({ mediaPath }) => mediaPath === localPath);
  // The finished file is what counts: a video over the limit passes if compression brings it
  // under.
  if (isOverAccountLimit(size)) {
    console.warn(`[media] ${msgId}: файл больше лимита аккаунта (${size} > ${accountLimitBytes()})`);
    throw new MediaTooLargeError();
  }
  diagLog("queue", `подготовлено msgId=${msgId} kind=${mediaKind} size=${size}Б`);
  const { durationMs } = pick;
  // The engine keeps this on the row as it moves to "ready", so a later run can upload without
  // preparing again.
  return withoutAbsent({
    localPath,
    thumbPath: preview?.path,
    blurhash,
    width,
    height,
    durationMs,
    waveform,
    mime,
    size,
  });
}

/** Answers the size of the copy's picture, as far as it is known. */
async function makeLocalCopy(
  row: OutgoingMediaRow,
  localPath: string,
  onProgress: OnFraction,
  registerAbort: RegisterAbort,
): Promise<Size> {
  const { conversationId, mediaKind, srcPath, pick } = row;
  if (!(await exists(srcPath))) {
    // An attempt that did not finish may have used up a temporary source.
    if (!pick.tempSource || !(await exists(localPath))) throw new QueueFatalError("MEDIA_SOURCE_MISSING");
    // A photo's picked dimensions may differ from those of the compressed copy, so the copy is
    // measured; other kinds keep the picked ones.
    return mediaKind === "photo" ? measureImage(localPath) : pick;
  }
  await ensureMediaDir(conversationId);
  const isCompressed = mediaKind === "photo" || pick.videoTranscode === "compress";
  if (!isCompressed) {
    // A temporary source may be used up by a move, but any other file has to stay where it is and
    // is copied.
    await (pick.tempSource ? moveReplacing(srcPath, localPath) : copy(srcPath, localPath));
    return pick;
  }
  const compressed = await compress(row, onProgress, registerAbort).catch((error) => {
    // A row that is tried again holds back its conversation's media.
    const code = nativeCodeOf(error) ?? "";
    throw UNPREPARABLE.includes(code) ? new QueueFatalError(code) : error;
  });
  await moveReplacing(compressed.path, localPath);
  // The source goes last. If it went before the move and the app stopped in between, neither file
  // would be left and the next attempt would end in MEDIA_SOURCE_MISSING.
  if (pick.tempSource) await removeTemp(srcPath);
  return compressed;
}

async function compress(
  { mediaKind, srcPath, pick }: OutgoingMediaRow,
  onProgress: OnFraction,
  registerAbort: RegisterAbort,
): Promise<Size & { path: string }> {
  if (mediaKind === "photo") return compressPhotoForSend(`file://${srcPath}`);
  const abort = new AbortController();
  // Registered before the source is even measured, so an abort during that await is kept in the
  // signal that the compression receives.
  registerAbort(() => abort.abort());
  const input = { sizeBytes: (await stat(srcPath)).size, durationMs: pick.durationMs };
  const path = await compressVideoForSend(srcPath, videoLimitsFromStore(), input, onProgress, abort.signal);
  return { width: pick.width, height: pick.height, path };
}

/** Bars that were made while recording are kept, even none; other sound is analysed. */
async function waveformOf(
  { mediaKind, pick }: OutgoingMediaRow,
  path: string,
): Promise<number[] | undefined> {
  if (mediaKind !== "voice" && mediaKind !== "audio") return undefined;
  // An empty array is truthy, so a recording without bars is not analysed; if no levels come of
  // it, the result is undefined and not an empty list.
  const levels = pick.waveform ? toEnvelopeLevels(pick.waveform) : await computeWaveformForEnvelope(path);
  return levels?.length ? levels : undefined;
}
