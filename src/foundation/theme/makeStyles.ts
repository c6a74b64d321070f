import { type ImageStyle, StyleSheet, type TextStyle, type ViewStyle } from "react-native";
import type { ThemeColors } from "./colors";
import { type Look, useTheme } from "./ThemeProvider";

type NamedStyles = Record<string, ViewStyle | TextStyle | ImageStyle>;

/**
 * Makes the hook that gives a component its styles. They are built once for each look, at first use,
 * and shared by all instances, so their identity is safe to pass to memoised children.
 *
 *     const useStyles = makeStyles(({ colors }) => ({
 *       row: { flexDirection: "row", padding: spacing.md, backgroundColor: colors.surface },
 *     }));
 */
export function makeStyles<Styles extends NamedStyles>(
  build: (look: Look) => Styles & NamedStyles,
): () => Readonly<Styles> {
  const sheets = new Map<ThemeColors, Readonly<Styles>>();
  // biome-ignore lint/correctness/noComponentHookFactories: callers make their hook once, at module level
  return function useStyles() {
    const look = useTheme();
    const sheet = sheets.get(look.colors) ?? StyleSheet.create<Styles>(build(look));
    sheets.set(look.colors, sheet);
    return sheet;
  };
}
