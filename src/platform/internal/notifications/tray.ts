import { isNode } from "../runtime";
import { openBrowserTray } from "./browserTray";
import { memoryTray } from "./memoryTray";
import type { Tray } from "./records";

/** A browser without notifications, or a page without a secure origin, is like a refused permission. */
const noTray: Tray = {
  show: async () => {},
  remove: async () => {},
  list: async () => [],
  launch: async () => null,
  requestPermission: async () => "denied",
};

let opened: Tray | undefined;

/** The first call starts the service worker. */
export function openTray(): Tray {
  if (isNode) return memoryTray;
  opened ??= "serviceWorker" in navigator && "Notification" in window ? openBrowserTray() : noTray;
  return opened;
}
