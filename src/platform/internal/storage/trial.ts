import { isChromium } from "../deviceFacts";
import { runFileJob } from "../files/largeFiles";
import { cacheDir } from "../files/paths";
import { showNotice } from "../page/notice";
import { texts } from "../texts";

/**
 * Private windows of Firefox have no folder for a page, and a page at an insecure address has no `navigator.storage`.
 * Where all is refused, to read `localStorage` throws.
 */
async function canKeepFiles(): Promise<boolean> {
  try {
    await navigator.storage.getDirectory();
    return localStorage.length >= 0 && "locks" in navigator && "move" in FileSystemFileHandle.prototype;
  } catch (error) {
    console.warn("[platform] nothing can be kept here:", error);
    return false;
  }
}

/** Without storage this stays pending: people would get as far as their first message, and lose it. */
export async function requireStorage(): Promise<void> {
  if (await canKeepFiles()) return;
  const { noStorageTitle, noStorageHint, insecureHint } = texts();
  showNotice(noStorageTitle, window.isSecureContext ? noStorageHint : insecureHint);
  await new Promise<never>(() => {});
}

/**
 * A private window of Chromium takes everything, and loses it ten minutes after the page was closed or put to sleep.
 * Firefox keeps nothing there, and its coarse clock could take a fast disk for memory.
 */
export async function warnOfStorageInMemory(): Promise<void> {
  if (!isChromium()) return;
  // Read at once: while the app starts, it shows its default language for a moment.
  const { inMemoryTitle, inMemoryHint, ok } = texts();
  if (!(await runFileJob("isInMemory", `${cacheDir}/trial`))) return;
  const { showDialog } = await import("../overlay/show");
  showDialog({ form: "alert", title: inMemoryTitle, message: inMemoryHint, buttons: [{ text: ok }] });
}
