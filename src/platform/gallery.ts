import { downloadFile } from "./internal/download";
import { safeBaseName } from "./internal/files/baseName";
import { defineNativeModule } from "./internal/nativeModules";
import { handedOut } from "./internal/outside";
import { isNode } from "./internal/runtime";

/** A browser has none, and an app in it cannot keep copies unasked. */
export const hasGallery = isNode;

/** Without a gallery, the copy is a download. */
export async function copyToMediaStore(
  path: string,
  file: { name: string; parentFolder: string; mimeType: string },
  collection: "image" | "video",
): Promise<void> {
  if (!hasGallery) await downloadFile(path, file.name);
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
