import { setRepeating } from "../../clock";
import { isChromium } from "../deviceFacts";
import { opfsDisk } from "../files/opfsDisk";
import { rootDir } from "../files/paths";

/** Twice in ten minutes, although the timers of a hidden tab can be a minute late. */
const LOOK_UP_EVERY_MS = 4 * 60_000;

/**
 * A private window of Chromium forgets all files of the page, open ones too, when none has been read or looked up for
 * ten minutes. A flush does not count, nor does `getDirectory` alone.
 */
export function keepFilesWhileIdle(): void {
  if (!isChromium()) return;
  setRepeating(() => {
    opfsDisk.stat(rootDir).catch((error: unknown) => console.warn("[platform] files not looked up:", error));
  }, LOOK_UP_EVERY_MS);
}
