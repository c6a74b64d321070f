// The theme hub: everything that a screen needs to draw itself, from one import.
export type { ThemeColors } from "./colors";
export { CONSOLE_MAX_RADIUS, KeepRound } from "./consoleChrome";
export { consoleDarkColors, consoleLightColors } from "./consoleColors";
export { useScaledLineHeight } from "./fontScale";
export { makeStyles } from "./makeStyles";
export { avatarSize, radius, spacing } from "./metrics";
export { EASE_IN_OUT_BEZIER, EASE_OUT_BEZIER, motion } from "./motion";
export { type ByScreen, useByScreen, useScreenClass } from "./screenClass";
export { type Look, type Theme, ThemeProvider, useTheme } from "./ThemeProvider";
export { fontSize, fontWeight, HERO_TITLE, letterSpacing, lineHeight, MONOSPACE } from "./typography";
export { type ByPalette, themed, useVariant } from "./variants";
export { darkColors, lightColors } from "./zunaColors";
