/*
 * Turns what the gallery, the camera or the document picker returns into pending attachments for
 * the composer. Gallery and camera results share one path: an error becomes an alert and an empty
 * list, the videos get a single transcode choice, photos that cannot be decoded are dropped, and
 * the rest is mapped in its original order. A document skips that path, because pickFileForSend
 * already answers a finished attachment. A separate check decides whether a video note may be
 * recorded.
 */
import { stripFileScheme } from "../../chatdata/files/fileScheme";
import { alertError, alertFailure } from "../../foundation/errors/alertFailure";
import { nativeCodeOf } from "../../foundation/errors/errorMessage";
import { t } from "../../foundation/i18n/translate";
import { alertOnlyAsFile } from "../../media/limits";
import { requestCameraPermission } from "../../media/permissions";
import { keepSilent } from "../../media/sound";
import { discardPickedCopy } from "../../media/unsentFiles";
import { requestVideoNotePermissions } from "../../media/videoNote/videoNotePermissions";
import { measureImage } from "../../platform/images";
import {
  type OnChosen,
  type PickedAsset,
  type PickResult,
  pickMedia,
  takePhoto,
  takeVideo,
} from "../../platform/mediaPicker";
import type { PendingAttachment } from "../composer/pendingAttachment";
import { pickFileForSend } from "./pickFileForSend";
import { sentMime } from "./sendMedia";
import { decideVideoTranscode, type VideoTranscodeChoice } from "./videoQuality";

// Each of these tells the user of its failure, and then answers as if they had cancelled.

type Asset = PickedAsset & { uri: string };

const ANY_NUMBER = 0;

export async function pickFromGallery(onChosen?: OnChosen): Promise<PendingAttachment[]> {
  const result = await pickMedia({ mediaType: "mixed", selectionLimit: ANY_NUMBER }, onChosen);
  return preparePickedAssets(assetsOf(result, t("profile.galleryOpenFailed")));
}

export async function pickFromCamera(
  kind: "photo" | "video",
  onChosen: OnChosen,
): Promise<PendingAttachment[]> {
  if (!(await requestCameraPermission())) {
    alertError(t("chats.attach.cameraPermissionDenied"));
    return [];
  }
  const result = await (kind === "photo" ? takePhoto(onChosen) : filmInSilence(onChosen));
  // At most one asset goes on, so a camera shot never adds more than one attachment.
  return preparePickedAssets(assetsOf(result, t("chats.attach.cameraOpenFailed")).slice(0, 1));
}

async function filmInSilence(onChosen: OnChosen): Promise<PickResult> {
  const endSilence = keepSilent();
  const result = await takeVideo(onChosen);
  endSilence();
  return result;
}

export async function pickFile(onChosen: OnChosen): Promise<PendingAttachment | undefined> {
  try {
    return (await pickFileForSend(onChosen)) ?? undefined;
  } catch (error) {
    console.warn("[chat] выбор файла не удался:", error);
    alertFailure(error, t("chats.attach.fileOpenFailed"));
    return undefined;
  }
}

export async function mayRecordVideoNote(inCall: boolean): Promise<boolean> {
  // During a call the permission request is not reached, so no prompt appears and the alert names
  // the call as the reason.
  const allowed = !inCall && (await requestVideoNotePermissions());
  if (!allowed) alertError(t(inCall ? "videoNote.busyInCall" : "videoNote.permissionDenied"));
  return allowed;
}

/**
 * Cancelling is checked first and stays silent. An asset without a uri is dropped, which is what
 * lets the later steps rely on Asset having one.
 */
function assetsOf({ didCancel, errorCode, errorMessage, assets = [] }: PickResult, failure: string): Asset[] {
  if (didCancel) return [];
  if (!errorCode) return assets.filter((asset): asset is Asset => Boolean(asset.uri));
  alertFailure({ code: errorCode }, errorMessage ?? failure);
  return [];
}

/** All videos of one pick share one decision on their quality. Cancelling it keeps the photos. */
async function preparePickedAssets(assets: Asset[]): Promise<PendingAttachment[]> {
  const choice = await decideVideoTranscode(assets.filter(isVideo).map(videoSourceOf));
  // Only the picker's copies are discarded here; asVideo drops the videos themselves. Two photos
  // and a video thus end as two photos.
  if (choice === "cancel") for (const { uri } of assets.filter(isVideo)) void discardPickedCopy(uri);
  const shown = await withoutBrokenPhotos(assets);
  return shown.flatMap((asset) => (isVideo(asset) ? asVideo(asset, choice) : [asPhoto(asset)]));
}

/** Neither the sender nor a recipient could see such a photo. */
async function withoutBrokenPhotos(assets: Asset[]): Promise<Asset[]> {
  const broken = new Set<Asset>();
  for (const asset of assets) if (!isVideo(asset) && (await isUndecodable(asset))) broken.add(asset);
  if (broken.size > 0)
    alertOnlyAsFile([...broken].map(({ fileName }) => fileName || t("chats.preview.photo")));
  for (const { uri } of broken) void discardPickedCopy(uri);
  return assets.filter((asset) => !broken.has(asset));
}

/**
 * Only the code BAD_IMAGE marks a photo as broken. Any other failure to measure it answers false,
 * so the photo is kept.
 */
function isUndecodable({ uri }: Asset): Promise<boolean> {
  return measureImage(uri).then(
    () => false,
    (error) => nativeCodeOf(error) === "BAD_IMAGE",
  );
}

/**
 * An asset without a type counts as a photo.
 */
function isVideo({ type }: Asset): boolean {
  return type?.startsWith("video/") ?? false;
}

/**
 * The picker's seconds become whole milliseconds, so 12.3456 gives 12346. A missing duration stays
 * undefined.
 */
function videoSourceOf({ uri, duration }: Asset) {
  return { srcPath: stripFileScheme(uri), durationMs: duration && Math.round(duration * 1000) };
}

function asPhoto({ uri, fileName }: Asset): PendingAttachment {
  return { mediaKind: "photo", srcPath: stripFileScheme(uri), mime: "image/jpeg", fileName };
}

function asVideo(asset: Asset, videoTranscode: VideoTranscodeChoice): PendingAttachment[] {
  if (videoTranscode === "cancel") return [];
  const { type = "video/mp4", fileName, width, height } = asset;
  // A "video/quicktime" asset keeps its type only when it goes as the original; otherwise it is
  // announced as "video/mp4".
  const mime = sentMime({ mediaKind: "video", mime: type, videoTranscode });
  // Compression decides the size anew.
  const size = videoTranscode === "original" && { width, height };
  // For any choice but "original", size is false, and spreading it adds neither width nor height.
  return [{ mediaKind: "video", ...videoSourceOf(asset), mime, fileName, videoTranscode, ...size }];
}
