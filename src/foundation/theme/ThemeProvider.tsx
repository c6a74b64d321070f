/*
 * Turns the stored mode and palette, together with the system's appearance, into one theme object
 * that the tree below reads from context. The appearance counts only in the mode "system"; the
 * palette and the resulting scheme then pick one of four colour sets. Corners and placeholders are
 * kept outside React's context, so a layout effect hands them each new theme separately.
 */
import {
  createContext,
  type ReactNode,
  useContext,
  useLayoutEffect,
  useMemo,
  useSyncExternalStore,
} from "react";
import { Appearance } from "react-native";
import type { ThemeColors } from "./colors";
import { setConsoleChrome } from "./consoleChrome";
import { consoleDarkColors, consoleLightColors } from "./consoleColors";
import { setPlaceholderColor } from "./placeholderChrome";
import {
  type ColorScheme,
  resolveScheme,
  type ThemeMode,
  type ThemePalette,
  useThemeStore,
} from "./themeStore";
import { darkColors, lightColors } from "./zunaColors";

/** All that decides how things are drawn. There are four, and each has its own `colors` object. */
export interface Look {
  colors: ThemeColors;
  scheme: ColorScheme;
  palette: ThemePalette;
}

export interface Theme extends Look {
  mode: ThemeMode;
  setMode(mode: ThemeMode): void;
  setPalette(palette: ThemePalette): void;
}

/**
 * `makeStyles` caches its sheets by the identity of these colour objects. A copy made on each
 * render would miss that cache and build the styles again and again.
 */
export const COLOR_SETS: Record<ThemePalette, Record<ColorScheme, ThemeColors>> = {
  zuna: { light: lightColors, dark: darkColors },
  console: { light: consoleLightColors, dark: consoleDarkColors },
};

const ThemeContext = createContext<Theme | undefined>(undefined);

export function ThemeProvider({ children }: { children?: ReactNode }) {
  const { mode, palette, setMode, setPalette } = useThemeStore();
  const scheme = resolveScheme(mode, useSyncExternalStore(onSystemSchemeChange, systemScheme));
  const theme = useMemo(
    () => ({ colors: COLOR_SETS[palette][scheme], scheme, mode, palette, setMode, setPalette }),
    [scheme, mode, palette, setMode, setPalette],
  );

  // Before the frame is painted, so that corners and placeholders change together with the colours.
  useLayoutEffect(() => {
    setConsoleChrome(theme.palette === "console");
    setPlaceholderColor(theme.colors.placeholder);
  }, [theme]);

  return <ThemeContext value={theme}>{children}</ThemeContext>;
}

export function useTheme(): Theme {
  const theme = useContext(ThemeContext);
  if (!theme) throw new Error("useTheme вне ThemeProvider");
  return theme;
}

/**
 * Anything but "dark", also no preference at all, counts as light.
 */
function systemScheme(): ColorScheme {
  return Appearance.getColorScheme() === "dark" ? "dark" : "light";
}

/**
 * It stands at module level to keep one identity: `useSyncExternalStore` subscribes anew whenever
 * it is given another function.
 */
function onSystemSchemeChange(listener: () => void): () => void {
  const subscription = Appearance.addChangeListener(listener);
  return () => subscription.remove();
}
