import { loadImage } from "@napi-rs/canvas";
import type { ChatMessage } from "../../src/chatdata/model/message";
import type { MediaBatchItem } from "../../src/media/queue/sendBatch";
import type { Messenger } from "../support/messengers";
import { landscapeJpeg } from "../support/pictures";

// A caption such as "photo 17" or "file 18" tells what its attachment holds, and no two hold the same.

const isPhoto = (caption: string) => caption.startsWith("photo");
/** A photo is compressed on its way, but keeps its size. */
const widthFor = (caption: string) => 40 + Number(caption.split(" ")[1]);
const contentFor = (caption: string) => caption.repeat(5000);

/** Puts it on the phone, as the picker does. */
export function attachmentFor({ app }: Messenger, caption: string): MediaBatchItem {
  const srcPath = `${app.cacheDir}/${crypto.randomUUID()}`;
  const [mediaKind, mime, content] = isPhoto(caption)
    ? (["photo", "image/jpeg", landscapeJpeg({ width: widthFor(caption), height: 40 })] as const)
    : (["file", "text/plain", contentFor(caption)] as const);
  app.testPlatform.files.put(srcPath, content);
  return { mediaKind, srcPath, pick: { mime, tempSource: true } };
}

/** Asks for a file that is not there, as a user would, and counts it as a fault until it has come. */
export async function faultOfAttachment({ app }: Messenger, row: ChatMessage): Promise<string[]> {
  const { body: caption, mediaPath, mediaState } = row;
  if (!mediaPath || !(await app.exists(mediaPath))) {
    await app.downloadMedia(row);
    return [`lacks the file of "${caption}", which is ${mediaState}`];
  }
  const bytes = Buffer.from(await app.readBytes(mediaPath));
  const isRight = isPhoto(caption)
    ? (await loadImage(bytes)).width === widthFor(caption)
    : String(bytes) === contentFor(caption);
  return isRight ? [] : [`has another file for "${caption}"`];
}
