/*
 * Hides and restores the system's own surroundings of a fullscreen video. The module flag links
 * the two functions: leaving undoes an orientation lock only if entering made one.
 */
import { bestEffort } from "../../foundation/async/bestEffort";
import { os } from "../../platform/device";
import { Orientation } from "../../platform/screen";
import type { Box } from "../../platform/zoom";
import { setModalImmersive } from "../../uikit/modals/systemBars";
import { fullscreenOrientation } from "../media/viewerZoom";

let isLockedToLandscape = false;

export function enterVideoFullscreen(frame: Box | undefined): void {
  setModalImmersive(true);
  if (os !== "android" || fullscreenOrientation(frame) !== "landscape") return;
  isLockedToLandscape = true;
  Orientation.lockToLandscape();
}

export function exitVideoFullscreen(): void {
  setModalImmersive(false);
  if (!isLockedToLandscape) return;
  // Cleared before the asynchronous restore, so a second exit meanwhile does not start another.
  isLockedToLandscape = false;
  bestEffort(restoreOrientation(), "[gallery] ориентация не восстановлена:");
}

async function restoreOrientation(): Promise<void> {
  // With auto-rotate off, the screen returns to portrait instead of being freed to turn.
  if (await Orientation.isAutoRotateOn()) Orientation.unlockAll();
  else Orientation.lockToPortrait();
}
