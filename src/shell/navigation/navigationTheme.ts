/*
 * Translates the app's look into the theme of the navigation library, so that what the library
 * draws takes the app's colours.
 */
import type { Look } from "../../foundation/theme";
import { DarkTheme, DefaultTheme, type Theme } from "../../platform/navigation";

export function navigationThemeFor({ colors, scheme }: Look): Theme {
  // The base comes first: `colors` then replaces its palette as a whole, and its other fields
  // stay. Any scheme but "dark" takes the light base.
  return {
    ...(scheme === "dark" ? DarkTheme : DefaultTheme),
    colors: {
      primary: colors.brand,
      background: colors.background,
      card: colors.surface,
      text: colors.ink,
      border: colors.border,
      notification: colors.cta,
    },
  };
}
