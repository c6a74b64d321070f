import { isVideoKind, type MediaDescriptor, type MediaKind } from "../content/envelope/payloads";
import { os } from "../platform/device";
import { copyToMediaStore, hasGallery, MediaLibrary } from "../platform/gallery";
import { extForMime } from "./mediaFiles";
import { useMediaSettingsStore } from "./mediaSettingsStore";

const GALLERY_FOLDER = "Zuna";

/** The name under which a message's file leaves the app. A picked PNG was sent as a JPEG, and a MOV as an MP4. */
export function exportNameOf(msgId: string, { fileName, mime }: Pick<MediaDescriptor, "fileName" | "mime">) {
  const extension = extForMime(mime);
  if (!fileName) return `${msgId}.${extension}`;
  return extension === "bin" ? fileName : `${fileName.replace(/\.[a-z]\w{1,3}$/i, "")}.${extension}`;
}

/** Never fails. Only photos and videos are copied. */
export async function exportToGallery(
  kind: MediaKind,
  path: string,
  name: string,
  mimeType: string,
): Promise<boolean> {
  const isVideo = isVideoKind(kind);
  if (!isVideo && kind !== "photo") return false;
  try {
    if (os === "android") {
      const file = { name, parentFolder: GALLERY_FOLDER, mimeType };
      await copyToMediaStore(path, file, isVideo ? "video" : "image");
      return true;
    }
    const library = MediaLibrary.get();
    await library?.saveToGallery?.(path, isVideo ? "video" : "photo");
    return library?.saveToGallery !== undefined;
  } catch (error) {
    console.warn("[media] export to gallery failed", error);
    return false;
  }
}

export async function exportToGalleryIfEnabled(
  kind: MediaKind,
  path: string,
  name: string,
  mimeType: string,
) {
  if (hasGallery && useMediaSettingsStore.getState().saveToGallery)
    await exportToGallery(kind, path, name, mimeType);
}
