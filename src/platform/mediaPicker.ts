import { messageOf } from "./internal/errors";
import { blobAt, saveBlob } from "./internal/files/largeFiles";
import { newPickedPath } from "./internal/files/scratch";
import { chooseFiles } from "./internal/pickers/chooseFiles";
import { type PickedAsset, type PickResult, preparedPicks } from "./internal/pickers/picks";
import { isNode } from "./internal/runtime";
import { runVideoJob } from "./internal/video/runVideoJob";

// None of these rejects. What is picked is copied into the cache: the app reads its path after a reload too.

export type { PickedAsset, PickResult };

const CANCELLED: PickResult = { didCancel: true };

/** A limit of 0 allows any number. */
export function pickMedia(options: {
  mediaType: "mixed" | "photo";
  selectionLimit: number;
}): Promise<PickResult> {
  const { mediaType, selectionLimit } = options;
  const accept = mediaType === "photo" ? "image/*" : "image/*,video/*";
  return pick("media", async () => {
    const files = await chooseFiles({ accept, multiple: selectionLimit !== 1 });
    return files.slice(0, selectionLimit || undefined);
  });
}

export const takePhoto = () => pick("photo", () => film("photo"));

export const takeVideo = () => pick("video", () => film("video"));

async function film(kind: "photo" | "video"): Promise<File[]> {
  const { showCameraPage } = await import("./internal/pickers/CameraPage");
  const file = await showCameraPage(kind);
  return file ? [file] : [];
}

async function pick(picker: "media" | "photo" | "video", choose: () => Promise<File[]>): Promise<PickResult> {
  const prepared = preparedPicks[picker].shift();
  if (prepared || isNode) return prepared ?? CANCELLED;
  try {
    const files = await choose();
    return files.length > 0 ? { assets: await Promise.all(files.map(keep)) } : CANCELLED;
  } catch (error) {
    // The browser's own words are not for the user, so the caller's are shown.
    console.warn("[platform] picking failed:", messageOf(error));
    return { errorCode: picker === "media" ? "others" : "camera_unavailable" };
  }
}

async function keep(file: File): Promise<PickedAsset> {
  const path = newPickedPath(file.name);
  await saveBlob(file, path);
  const asset = { uri: `file://${path}`, type: file.type, fileName: file.name, fileSize: file.size };
  return file.type.startsWith("video/") ? { ...asset, ...(await describeVideo(path)) } : asset;
}

async function describeVideo(path: string): Promise<PickedAsset> {
  try {
    const { width, height, durationMs } = await runVideoJob("probe", await blobAt(path));
    return { width, height, duration: durationMs / 1000 };
  } catch (error) {
    console.warn("[platform] a picked video could not be read:", error);
    return {};
  }
}
