import { setTimer } from "../clock";
import { isNode } from "./runtime";

/** The browser reads the address some time after the click. */
const ADDRESS_LIFE_MS = 60_000;

/** Hands a file to the user. In Node there is nobody to take it. */
export function download(content: Blob, fileName: string): void {
  if (isNode) return;
  const link = document.createElement("a");
  link.href = URL.createObjectURL(content);
  link.download = fileName;
  link.click();
  setTimer(() => URL.revokeObjectURL(link.href), ADDRESS_LIFE_MS);
}
