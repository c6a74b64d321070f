import { multiGet, setItem } from "../../platform/keyValueStore";
import { create } from "../../platform/store";

export const THEME_MODES = ["system", "light", "dark"] as const;
export const THEME_PALETTES = ["zuna", "console"] as const;

export type ThemeMode = (typeof THEME_MODES)[number];
export type ThemePalette = (typeof THEME_PALETTES)[number];
export type ColorScheme = "light" | "dark";

const MODE_KEY = "themeMode";
const PALETTE_KEY = "themePalette";
const WALLPAPER_KEY = "chatWallpaper";

/** A setter shows its value at once; its promise tells whether the value was also stored. */
interface ThemeState {
  mode: ThemeMode;
  palette: ThemePalette;
  chatWallpaper: boolean;
  hydrated: boolean;
  hydrate(): Promise<void>;
  setMode(mode: ThemeMode): Promise<void>;
  setPalette(palette: ThemePalette): Promise<void>;
  setChatWallpaper(on: boolean): Promise<void>;
}

export const useThemeStore = create<ThemeState>()((set) => ({
  mode: "system",
  palette: "zuna",
  chatWallpaper: true,
  hydrated: false,
  async hydrate() {
    try {
      const stored = new Map(await multiGet([MODE_KEY, PALETTE_KEY, WALLPAPER_KEY]));
      set({
        mode: THEME_MODES.find((mode) => mode === stored.get(MODE_KEY)) ?? "system",
        palette: THEME_PALETTES.find((palette) => palette === stored.get(PALETTE_KEY)) ?? "zuna",
        chatWallpaper: stored.get(WALLPAPER_KEY) !== "0",
        hydrated: true,
      });
    } catch (error) {
      console.warn("[theme] reading the settings failed:", error);
      set({ hydrated: true });
    }
  },
  async setMode(mode) {
    set({ mode });
    await setItem(MODE_KEY, mode);
  },
  async setPalette(palette) {
    set({ palette });
    await setItem(PALETTE_KEY, palette);
  },
  async setChatWallpaper(on) {
    set({ chatWallpaper: on });
    await setItem(WALLPAPER_KEY, on ? "1" : "0");
  },
}));

export function resolveScheme(mode: ThemeMode, system: ColorScheme): ColorScheme {
  return mode === "system" ? system : mode;
}
