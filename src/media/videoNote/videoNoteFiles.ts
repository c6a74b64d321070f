/*
 * Crops a recorded clip into a new file in the cache through the native `VideoNoteCrop` module,
 * and looks after the directory the camera records into. Both crops end in `finishCrop`, which
 * waits for the native side, logs the outcome and then discards the source, so a recording can be
 * cropped once. The recording directory is removed as a whole and made anew before use.
 */
import { stripFileScheme } from "../../chatdata/files/fileScheme";
import { diagLog } from "../../foundation/diagnostics/diagLog";
import { os } from "../../platform/device";
import { cacheDir, mkdir } from "../../platform/files";
import { PlatformError } from "../../platform/nativeModule";
import { uuid } from "../../platform/random";
import { type CropResult, VideoNoteCrop } from "../../platform/video";
import { removeTemp } from "../mediaFiles";
import {
  MOOD_VIDEO_BITRATE,
  MOOD_VIDEO_MAX_MS,
  MOOD_VIDEO_SIDE,
  VIDEO_NOTE_BITRATE,
  VIDEO_NOTE_SIDE,
} from "./videoNoteRules";

const RECORD_DIR = `${cacheDir}/videonote-rec`;

export function isVideoNoteSupported(): boolean {
  // The module can be absent, or present without this function, so the function itself is looup
  // rather than the module. The two kinds of video can therefore differ in support.
  return os === "android" && VideoNoteCrop.get()?.crop !== undefined;
}

export function isMoodVideoSupported(): boolean {
  return os === "android" && VideoNoteCrop.get()?.cropSquare !== undefined;
}

export async function cropVideoNote(sourcePath: string): Promise<CropResult> {
  const crop = VideoNoteCrop.get()?.crop;
  // Thrown before `finishCrop` is reached, so here the source is not discarded and the caller
  // still has to deal with it.
  if (!crop) throw new PlatformError("VIDEO_NOTE_UNSUPPORTED");
  const output = `${cacheDir}/videonote-${uuid()}.mp4`;
  return finishCrop(
    "кружок обрезан",
    sourcePath,
    crop(sourcePath, output, VIDEO_NOTE_SIDE, VIDEO_NOTE_BITRATE),
  );
}

export async function cropMoodVideo(sourcePath: string): Promise<CropResult> {
  const cropSquare = VideoNoteCrop.get()?.cropSquare;
  if (!cropSquare) throw new PlatformError("MOOD_VIDEO_UNSUPPORTED");
  const output = `${cacheDir}/mood-${uuid()}.mp4`;
  const cropping = cropSquare(sourcePath, output, MOOD_VIDEO_SIDE, MOOD_VIDEO_BITRATE, MOOD_VIDEO_MAX_MS);
  return finishCrop("настроение обрезано", sourcePath, cropping);
}

/** The camera's file goes whether the crop succeeds or not. */
async function finishCrop(logged: string, sourcePath: string, cropping: Promise<CropResult>) {
  try {
    const result = await cropping;
    diagLog("media", `${logged} side=${result.side} size=${result.size}Б elapsed=${result.elapsedMs}мс`);
    return result;
  } finally {
    // This has to wait until the crop has settled, because the native side reads the source until
    // then.
    await discardVideoNoteFile(sourcePath);
  }
}

/** Never fails. */
export async function discardVideoNoteFile(path: string | undefined): Promise<void> {
  if (path) await removeTemp(stripFileScheme(path));
}

/** An empty directory for the camera. Never fails. */
export async function prepareVideoNoteRecordDir(): Promise<string> {
  await clearVideoNoteRecordings();
  // A failed `mkdir` is only logged and the path is returned all the same, so having the path does
  // not prove that the directory exists.
  await mkdir(RECORD_DIR).catch((error) => console.warn("[videoNote] папка записи не создана:", error));
  return RECORD_DIR;
}

/** Never fails. */
export function clearVideoNoteRecordings(): Promise<void> {
  return discardVideoNoteFile(RECORD_DIR);
}
