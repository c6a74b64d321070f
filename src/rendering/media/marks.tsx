import type { ReactNode } from "react";
import { fontSize, fontWeight } from "../../foundation/theme";
import { StyleSheet, Text, View } from "../../foundation/trackedToolkit";

// These marks lie on pictures, so they do not follow the theme.

export const ON_VEIL = "#fff";

export const GLYPHS = { failed: "!", paused: "↑", waiting: "🕓" } as const;

/** Dims its parent and centres a mark on it. Touches pass through to the bubble, unless the mark takes them. */
export function Veil({ opacity = 0.25, children }: { opacity?: number; children?: ReactNode }) {
  const backgroundColor = `rgba(0,0,0,${opacity})`;
  return <View style={[StyleSheet.absoluteFill, styles.veil, { backgroundColor }]}>{children}</View>;
}

export function Glyph({ of, color = ON_VEIL }: { of: keyof typeof GLYPHS; color?: string }) {
  return <Text style={[styles.glyph, { color }]}>{GLYPHS[of]}</Text>;
}

const styles = StyleSheet.create({
  veil: { alignItems: "center", justifyContent: "center", pointerEvents: "box-none" },
  glyph: { fontSize: fontSize.lg, fontWeight: fontWeight.bold },
});
