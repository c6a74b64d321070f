/*
 * Draws one glyph centred in a square whose size the caller sets, lit while it is pressed or
 * highlighted. Font scaling is off, so the glyph keeps the size that was chosen for its square.
 */
import type { ReactNode } from "react";
import { makeStyles, radius } from "../../foundation/theme";
import { Pressable, type PressableProps, Text } from "../../foundation/trackedToolkit";

interface EmojiKeyProps extends Omit<PressableProps, "style" | "children"> {
  glyph?: string;
  size: number;
  glyphSize: number;
  highlighted?: boolean;
  children?: ReactNode;
}

/** A square button that shows one emoji. */
export function EmojiKey({ glyph, size, glyphSize, highlighted, children, ...pressable }: EmojiKeyProps) {
  const styles = useStyles();
  // The order of the props matters: the caller's may replace the default role and label, as a tab
  // does, but the style comes after them and cannot be replaced. Children are drawn after the
  // glyph.
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={glyph}
      {...pressable}
      style={({ pressed }) => [
        styles.key,
        { width: size, height: size },
        (pressed || highlighted) && styles.lit,
      ]}
    >
      <Text allowFontScaling={false} style={[styles.glyph, { fontSize: glyphSize }]}>
        {glyph}
      </Text>
      {children}
    </Pressable>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  key: { alignItems: "center", justifyContent: "center", borderRadius: radius.sm },
  lit: { backgroundColor: colors.surfaceMuted },
  // A long press asks for the tones, and must not select the glyph as text.
  glyph: { color: colors.ink, userSelect: "none" },
}));
