import { isNode } from "./internal/runtime";

function lock(orientation: "landscape" | "portrait"): void {
  if (isNode) return;
  screen.orientation?.lock?.(orientation).catch(() => {
    // Only a phone in full screen lets a page turn it; elsewhere the video shows as the window stands.
  });
}

export const Orientation = {
  lockToLandscape: () => lock("landscape"),
  lockToPortrait: () => lock("portrait"),
  unlockAll(): void {
    if (!isNode) screen.orientation?.unlock?.();
  },
  /** A page cannot read the setting, and once it is unlocked the system applies it anyway. */
  isAutoRotateOn: async () => true,
};
