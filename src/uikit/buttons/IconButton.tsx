/*
 * Draws a square or round button around an icon, with a background chosen by tone. PressableScale
 * does the shrinking and reports the pressed state, from which the slight fade here is made.
 */
import type { ReactNode } from "react";
import { radius, useTheme } from "../../foundation/theme";
import { StyleSheet } from "../../foundation/trackedToolkit";
import { PressableScale } from "./PressableScale";

/**
 * Names of theme colours, not colours, so that the lookup at render follows the current theme:
 * "soft" reads colors.brandSoft.
 */
const BACKGROUNDS = {
  cta: "cta",
  brand: "brand",
  danger: "danger",
  soft: "brandSoft",
  ctaSoft: "ctaSoft",
  neutral: "surface",
  hero: "heroTile",
} as const;

interface IconButtonProps {
  /** Coloured by the caller, to suit the tone. */
  icon?: ReactNode;
  /**
   * Shown only when no icon is given, that is, when icon is null or undefined.
   */
  children?: ReactNode;
  onPress?(): unknown;
  tone?: keyof typeof BACKGROUNDS;
  size?: number;
  round?: boolean;
  accessibilityLabel: string;
}

export function IconButton({
  icon,
  children,
  onPress,
  tone = "neutral",
  size = 44,
  round = false,
  accessibilityLabel,
}: IconButtonProps) {
  const { colors } = useTheme();
  // Half the size makes a circle: 44 gives a radius of 22.
  const face = {
    width: size,
    height: size,
    borderRadius: round ? size / 2 : radius.md,
    backgroundColor: colors[BACKGROUNDS[tone]],
  };
  return (
    <PressableScale
      accessibilityRole="button"
      accessibilityLabel={accessibilityLabel}
      hitSlop={0}
      onPress={onPress}
      style={({ pressed }) => [styles.button, face, pressed && styles.pressed]}
    >
      {icon ?? children}
    </PressableScale>
  );
}

const styles = StyleSheet.create({
  button: { alignItems: "center", justifyContent: "center" },
  pressed: { opacity: 0.85 },
});
