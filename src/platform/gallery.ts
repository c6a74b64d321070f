import { downloadFile } from "./internal/download";
import { safeBaseName } from "./internal/files/baseName";
import { defineNativeModule } from "./internal/nativeModules";
import { handedOut } from "./internal/outside";

/** A browser has no gallery: an automatic copy keeps nothing, and one that the user asks for is a download. */
export async function copyToMediaStore(
  path: string,
  file: { name: string; parentFolder: string; mimeType: string },
  collection: "image" | "video",
  automatic = false,
): Promise<void> {
  if (!automatic) await downloadFile(path, file.name);
  handedOut.galleryCopies.emit({ ...file, name: safeBaseName(file.name), path, collection });
}

export const MediaShare = defineNativeModule<{ shareFile?(path: string, mime: string): Promise<void> }>(
  "MediaShare",
  {
    async shareFile(path) {
      await downloadFile(path);
      handedOut.shares.emit({ url: `file://${path}` });
    },
  },
);

/** Only iOS has it. */
export const MediaLibrary = defineNativeModule<{
  saveToGallery?(path: string, kind: "photo" | "video"): Promise<void>;
}>("MediaLibrary", null);
