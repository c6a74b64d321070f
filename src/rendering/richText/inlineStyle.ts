/*
 * Turns the inline style names of a piece of text into a list of text styles.
 */
import type { InlineStyle } from "../../content/rich/value";
import { fontWeight } from "../../foundation/theme";
import { StyleSheet } from "../../foundation/trackedToolkit";

export const inlineStyles = StyleSheet.create({
  bold: { fontWeight: fontWeight.bold },
  italic: { fontStyle: "italic" },
  strike: { textDecorationLine: "line-through" },
  underline: { textDecorationLine: "underline" },
  bothLines: { textDecorationLine: "underline line-through" },
});

/** The same in a message and in the draft that becomes it. */
export function inlineStyle({ styles: names }: { styles: readonly InlineStyle[] }) {
  // Both names set `textDecorationLine`, so the later one would replace the other. The combined
  // style comes last and overrides them.
  const bothLines = names.includes("strike") && names.includes("underline");
  return [names.map((name) => inlineStyles[name]), bothLines && inlineStyles.bothLines];
}
