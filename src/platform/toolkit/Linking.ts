import { appLinks, isAppLink, launch } from "../internal/appLinks";
import { handedOut } from "../internal/outside";
import { isNode } from "../internal/runtime";
import { texts } from "../internal/texts";
import { PlatformError } from "../nativeModule";
import { Alert } from "./Alert";

/** Nothing else is opened: a "javascript:" or "blob:" address would run with the app's own rights. */
const OUTSIDE_SCHEME = /^(https?|tel|mailto|geo):/i;

export const Linking = {
  addEventListener: (_event: "url", listener: (event: { url: string }) => void) => appLinks.add(listener),

  getInitialURL: async (): Promise<string | null> => launch.link,

  canOpenURL: async (url: string): Promise<boolean> => isAppLink(url) || OUTSIDE_SCHEME.test(url),

  async openURL(url: string): Promise<void> {
    if (isAppLink(url)) return appLinks.emit({ url });
    if (!OUTSIDE_SCHEME.test(url)) throw new PlatformError("UNSUPPORTED", "Nothing here opens this address.");
    if (!isNode) openWindow(url);
    handedOut.links.emit(url);
  },

  /** A page cannot open the browser's settings; it can only say where they are. */
  async openSettings(): Promise<void> {
    Alert.alert(texts().settingsTitle, texts().settingsHint, undefined, { cancelable: true });
  },
};

// With "noopener" the browser answers null also when it did open the window.
function openWindow(url: string): void {
  const opened = window.open(url, "_blank");
  if (!opened) throw new PlatformError("BLOCKED", "The browser blocked the new window.");
  opened.opener = null;
}
