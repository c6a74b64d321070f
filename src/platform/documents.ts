import { copy } from "./files";
import { downloadFile, showInNewTab } from "./internal/download";
import { toPlatformError } from "./internal/errors";
import { blobAt, saveBlob } from "./internal/files/largeFiles";
import { newPickedPath } from "./internal/files/scratch";
import { handedOut } from "./internal/outside";
import { chooseFiles } from "./internal/pickers/chooseFiles";
import { type PickedDocument, preparedPicks } from "./internal/pickers/picks";
import { isNode } from "./internal/runtime";
import { PlatformError } from "./nativeModule";
import { uuid } from "./random";

export type { PickedDocument };

export type LocalCopy =
  { status: "success"; localUri: string } | { status: "error"; code: string; copyError: string };

/**
 * A blob address has the app's origin, so HTML or SVG opened from one would run with the account's keys.
 * The types must match exactly: a browser reads "image/png, text/html" as HTML.
 */
const VIEWABLE_TYPES = [
  "image/jpeg",
  "image/png",
  "image/gif",
  "image/webp",
  "video/mp4",
  "audio/mpeg",
  "audio/mp4",
  "audio/ogg",
  "application/pdf",
  "text/plain",
];

/** A document is not copied before the app asks for that, since it may be refused for its size. */
let lastPicked: { uri: string; file: File } | undefined;

/** Rejects with "CANCELLED" when the user closes the picker. */
export async function pickDocument(): Promise<PickedDocument> {
  const picked = preparedPicks.document.shift() ?? (isNode ? "cancel" : await chooseDocument());
  if (picked === "cancel") throw new PlatformError("CANCELLED");
  if (picked instanceof Error) throw picked;
  return picked;
}

async function chooseDocument(): Promise<PickedDocument | "cancel"> {
  const [file] = await chooseFiles({ accept: "", multiple: false });
  if (!file) return "cancel";
  lastPicked = { uri: `content://${uuid()}`, file };
  return { uri: lastPicked.uri, name: file.name, type: file.type || null, size: file.size };
}

export async function keepLocalCopy({
  uri,
  fileName,
}: {
  uri: string;
  fileName: string;
}): Promise<LocalCopy> {
  const path = newPickedPath(fileName);
  try {
    await (lastPicked?.uri === uri ? saveBlob(lastPicked.file, path) : copy(uri, path));
    return { status: "success", localUri: `file://${path}` };
  } catch (error) {
    const { code, message } = toPlatformError(error, "EIO");
    return { status: "error", code, copyError: message };
  }
}

/** Shows a file of a harmless type in a new tab, and downloads any other. Type and name may be a peer's. */
export async function viewFile(path: string, mime: string, name?: string): Promise<void> {
  const file = await blobAt(path);
  if (isNode) return handedOut.links.emit(`file://${path}`);
  const isShown = VIEWABLE_TYPES.includes(mime) && (await showInNewTab(file, mime));
  if (!isShown) await downloadFile(path, name);
}
