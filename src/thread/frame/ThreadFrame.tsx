/*
 * Lays out a thread's background, its wallpaper and the space kept free for the keyboard. The
 * caller measures the keyboard and passes its height in.
 */
import type { ReactNode } from "react";
import { useTheme, useVariant } from "../../foundation/theme";
import { useThemeStore } from "../../foundation/theme/themeStore";
import { KeyboardFrame } from "../../uikit/frames/KeyboardFrame";
import { ChatWallpaper } from "./ChatWallpaper";
import { keyboardOverlapsWindow } from "./useKeyboardHeight";

const WALLPAPER_BY_LOOK = { zuna: true, console: false };

/** The ground of a thread: its wallpaper, and room for the keyboard. */
export function ThreadFrame({ keyboardHeight, children }: { keyboardHeight: number; children: ReactNode }) {
  const backgroundColor = useTheme().colors.background;
  const wallpaperWanted = useThemeStore((state) => state.chatWallpaper);
  const wallpaperFits = useVariant(WALLPAPER_BY_LOOK);
  // The height becomes padding only where the keyboard lies over the window; where the window
  // itself shrinks, it would be subtracted twice. The wallpaper comes before the children so that
  // they are drawn over it.
  return (
    <KeyboardFrame style={{ backgroundColor, paddingBottom: keyboardOverlapsWindow() ? keyboardHeight : 0 }}>
      {wallpaperWanted && wallpaperFits && <ChatWallpaper />}
      {children}
    </KeyboardFrame>
  );
}
