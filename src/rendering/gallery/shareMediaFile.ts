import { stripFileScheme } from "../../chatdata/files/fileScheme";
import { Share } from "../../foundation/trackedToolkit";
import { os } from "../../platform/device";
import { MediaShare } from "../../platform/gallery";

/** False where the device has no way to share a file. */
export async function shareMediaFile(path: string, mime: string): Promise<boolean> {
  if (os !== "android") {
    await Share.share({ url: `file://${stripFileScheme(path)}` });
    return true;
  }
  const shareFile = MediaShare.get()?.shareFile;
  await shareFile?.(path, mime);
  return shareFile !== undefined;
}
