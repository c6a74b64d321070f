/*
 * Keeps the look in one store that is backed by three device settings. A setter only changes its
 * setting; the state follows when the setting calls its `show` function, the same path that a
 * stored value takes at the start. Until something is read, the store holds the system mode, the
 * "zuna" palette and the wallpaper switched on.
 */
import { create } from "../../platform/store";
import { keepSetting } from "../settings";

/**
 * The lists give the types and also check what is stored, so a stored choice that is no longer
 * listed falls back to the default.
 */
export const THEME_MODES = ["system", "light", "dark"] as const;
export const THEME_PALETTES = ["zuna", "console"] as const;

export type ThemeMode = (typeof THEME_MODES)[number];
export type ThemePalette = (typeof THEME_PALETTES)[number];
export type ColorScheme = "light" | "dark";

interface ThemeState {
  mode: ThemeMode;
  palette: ThemePalette;
  chatWallpaper: boolean;
  setMode(mode: ThemeMode): void;
  setPalette(palette: ThemePalette): void;
  setChatWallpaper(on: boolean): void;
}

/** The device remembers the look, whoever is signed in. */
export const useThemeStore = create<ThemeState>()((set) => {
  const mode = keepSetting(
    "themeMode",
    (stored) => THEME_MODES.find((known) => known === stored) ?? "system",
    (mode) => set({ mode }),
  );
  const palette = keepSetting(
    "themePalette",
    (stored) => THEME_PALETTES.find((known) => known === stored) ?? "zuna",
    (palette) => set({ palette }),
  );
  // Kept as 0 or 1. Anything but the number 0, also nothing stored, means on.
  const wallpaper = keepSetting(
    "chatWallpaper",
    (stored) => (stored === 0 ? 0 : 1),
    (wallpaper) => set({ chatWallpaper: wallpaper === 1 }),
  );
  return {
    mode: mode.known,
    palette: palette.known,
    chatWallpaper: wallpaper.known === 1,
    setMode: (chosen) => void mode.change(() => chosen),
    setPalette: (chosen) => void palette.change(() => chosen),
    setChatWallpaper: (on) => void wallpaper.change(() => (on ? 1 : 0)),
  };
});

export function resolveScheme(mode: ThemeMode, system: ColorScheme): ColorScheme {
  return mode === "system" ? system : mode;
}
