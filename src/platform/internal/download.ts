import { setTimer } from "../clock";
import { safeBaseName } from "./files/baseName";
import { blobAt } from "./files/largeFiles";
import { isNode } from "./runtime";

/** The browser reads the address some time after the click. */
const ADDRESS_LIFE_MS = 60_000;

/** So much of a text tells its encoding. */
const SAMPLE_BYTES = 1_000_000;

/** Hands a file to the user. In Node there is nobody to take it. */
export function download(content: Blob, fileName: string): void {
  if (isNode) return;
  const link = document.createElement("a");
  link.href = URL.createObjectURL(content);
  link.download = fileName;
  link.click();
  setTimer(() => URL.revokeObjectURL(link.href), ADDRESS_LIFE_MS);
}

/** The name may be a peer's. The type says nothing, so that no browser is tempted to show the file. */
export async function downloadFile(path: string, name?: string): Promise<void> {
  const content = new Blob([await blobAt(path)], { type: "application/octet-stream" });
  download(content, safeBaseName(name || path));
}

/** False when the browser blocks the tab. The address is kept, since a player in the tab goes on reading it. */
export async function showInNewTab(content: Blob, type: string): Promise<boolean> {
  // Of an older encoding, the browser finds out by itself which it is.
  const charset = type.startsWith("text/") && (await isUtf8(content)) ? ";charset=utf-8" : "";
  const tab = window.open(URL.createObjectURL(new Blob([content], { type: type + charset })));
  if (tab) tab.opener = null;
  return tab !== null;
}

/** A letter may be broken, as at the end of a log that was cut off. In an older encoding, hardly any is whole. */
async function isUtf8(content: Blob): Promise<boolean> {
  const letters = (await content.slice(0, SAMPLE_BYTES).text()).match(/\P{ASCII}/gu) ?? [];
  const broken = letters.filter((letter) => letter === "\uFFFD").length;
  return broken <= letters.length / 2;
}
