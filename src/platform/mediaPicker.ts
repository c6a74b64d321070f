/*
 * Lets the user choose or film media and stores each file under a new path in the cache, answering
 * with its uri and details. The exported functions differ only in how they obtain files; `pick`
 * runs them all and turns an empty choice into a cancellation and an error into a code. Picked
 * files and photos are then stored by `keep`, films by `keepFilm`, and videos are probed for their
 * dimensions.
 */
import { withinPixelLimit } from "./images";
import { toPlatformError } from "./internal/errors";
import { blobAt, saveBlob } from "./internal/files/largeFiles";
import { newPickedPath } from "./internal/files/scratch";
import { chooseFiles } from "./internal/pickers/chooseFiles";
import { type PickedAsset, type PickResult, preparedPicks } from "./internal/pickers/picks";
import { saveAsMp4 } from "./internal/recording/streamRecording";
import { isNode } from "./internal/runtime";
import { runVideoJob } from "./internal/video/runVideoJob";

// None of these rejects. What is picked is copied into the cache: the app reads its path after a reload too.

export type { PickedAsset, PickResult };

const CANCELLED: PickResult = { didCancel: true };

/** Hears how many files were chosen. Copying a long video then takes seconds. */
export type OnChosen = (count: number) => void;

/** A limit of 0 allows any number. */
export function pickMedia(
  options: { mediaType: "mixed" | "photo"; selectionLimit: number },
  onChosen?: OnChosen,
): Promise<PickResult> {
  const { mediaType, selectionLimit } = options;
  const accept = mediaType === "photo" ? "image/*" : "image/*,video/*";
  async function choose() {
    // Any limit but 1 opens a chooser for several files, which takes no maximum, so the surplus is
    // cut off afterwards.
    const files = await chooseFiles({ accept, multiple: selectionLimit !== 1 });
    // A limit of 3 keeps the first three files. A limit of 0 becomes `undefined`, and the slice
    // keeps them all; `slice(0, 0)` would keep none.
    return files.slice(0, selectionLimit || undefined);
  }
  return pick("media", choose, onChosen);
}

export const takePhoto = (onChosen?: OnChosen) => pick("photo", () => film("photo"), onChosen);

export const takeVideo = (onChosen?: OnChosen) => pick("video", () => film("video"), onChosen);

/**
 * The camera page is loaded only when it is first wanted. Leaving it without a file gives an empty
 * list, which `pick` reports as cancelled.
 */
async function film(kind: "photo" | "video"): Promise<File[]> {
  const { showCameraPage } = await import("./internal/pickers/CameraPage");
  const file = await showCameraPage(kind);
  return file ? [file] : [];
}

async function pick(
  picker: "media" | "photo" | "video",
  choose: () => Promise<File[]>,
  onChosen?: OnChosen,
): Promise<PickResult> {
  // Each call uses up one prepared result, oldest first, before any chooser opens. In Node a call
  // with none left counts as cancelled.
  const prepared = preparedPicks[picker].shift();
  if (prepared || isNode) return prepared ?? CANCELLED;
  try {
    const files = await choose();
    if (files.length === 0) return CANCELLED;
    // Called before the copying starts, so the caller can show progress, and not at all after a
    // cancellation.
    onChosen?.(files.length);
    // The files are stored side by side but keep the order of choice. One that cannot be stored
    // fails the whole pick.
    return { assets: await Promise.all(files.map(picker === "video" ? keepFilm : keep)) };
  } catch (error) {
    // The browser's own words are not for the user, so the caller's are shown.
    const { code, message } = toPlatformError(error, picker === "media" ? "others" : "camera_unavailable");
    console.warn("[platform] picking failed:", message);
    return { errorCode: code };
  }
}

async function keep(file: File): Promise<PickedAsset> {
  const path = newPickedPath(file.name);
  await saveBlob(file.type.startsWith("image/") ? await reduceHugePhoto(file) : file, path);
  const asset = { uri: `file://${path}`, type: file.type, fileName: file.name, fileSize: file.size };
  // Only videos are probed, and from the stored copy, so the details describe what the app will
  // read.
  return file.type.startsWith("video/") ? { ...asset, ...(await describeVideo(path)) } : asset;
}

async function keepFilm(film: File): Promise<PickedAsset> {
  const path = newPickedPath(film.name);
  await saveAsMp4(film, path);
  // The size is read from the stored file, because saving as MP4 can change it from that of the
  // film.
  const { size } = await blobAt(path);
  const asset = { uri: `file://${path}`, type: "video/mp4", fileName: film.name, fileSize: size };
  return { ...asset, ...(await describeVideo(path)) };
}

/** What cannot be read stays as it is, for the app to find out. */
async function reduceHugePhoto(file: File): Promise<Blob> {
  try {
    return await withinPixelLimit(file);
  } catch (error) {
    console.warn("[platform] a picked picture could not be read:", error);
    return file;
  }
}

async function describeVideo(path: string): Promise<PickedAsset> {
  try {
    const { width, height, durationMs } = await runVideoJob("probe", await blobAt(path));
    // The probe gives milliseconds and the asset holds seconds: 2500 becomes 2.5.
    return { width, height, duration: durationMs / 1000 };
  } catch (error) {
    console.warn("[platform] a picked video could not be read:", error);
    // Spreading this adds nothing, so an unreadable video is still picked, without width, height
    // or duration.
    return {};
  }
}
