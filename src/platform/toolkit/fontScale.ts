/*
 * Works out the factor by which a text grows and applies it to font size and line height. Callers
 * get the factor first and pass it on; at 1 the style comes back untouched.
 */
import type { StyleProp, TextStyle } from "react-native";
import { StyleSheet } from "react-native-web";

const DEFAULT_FONT_SIZE = 14;

export interface FontScaling {
  allowFontScaling?: boolean | null;
  /** Below 1, or absent: no limit. */
  maxFontSizeMultiplier?: number | null;
}

export function fontFactor(
  fontScale: number,
  { allowFontScaling, maxFontSizeMultiplier }: FontScaling,
): number {
  if (allowFontScaling === false) return 1;
  const limit = maxFontSizeMultiplier ?? 0;
  // Scale 2 with limit 1.5 gives 1.5; a limit of 0 or 0.5 leaves 2.
  return limit >= 1 ? Math.min(fontScale, limit) : fontScale;
}

/** A span without a size of its own inherits one that is scaled already. */
export function scaleFont(style: StyleProp<TextStyle>, factor: number, isSpan = false): StyleProp<TextStyle> {
  if (factor === 1) return style;
  const { fontSize = isSpan ? undefined : DEFAULT_FONT_SIZE, lineHeight } = StyleSheet.flatten(style) ?? {};
  // The scaled values come last and so override those in the style.
  return [
    style,
    typeof fontSize === "number" && { fontSize: fontSize * factor },
    typeof lineHeight === "number" && { lineHeight: lineHeight * factor },
  ];
}
