import { isNode } from "./runtime";

let textInMemory = "";

/** Rejects where the browser refuses: without the focus, without permission, on a plain http page. */
export async function writeClipboard(text: string): Promise<void> {
  if (isNode) textInMemory = text;
  else await navigator.clipboard.writeText(text);
}

export async function readClipboard(): Promise<string> {
  return isNode ? textInMemory : navigator.clipboard.readText();
}

export function clearClipboardInMemory(): void {
  textInMemory = "";
}
