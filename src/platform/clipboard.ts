import { readClipboard, writeClipboard } from "./internal/systemClipboard";

export function setString(text: string): void {
  writeClipboard(text).catch((error) => console.warn("[clipboard] the text was not copied", error));
}

/** The browser may ask the user first, and may refuse. */
export function getString(): Promise<string> {
  return readClipboard();
}
