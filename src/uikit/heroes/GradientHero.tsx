/*
 * Paints a slanted gradient behind centred children, with the top inset added to the padding so
 * that they stay below the status bar.
 */
import type { ReactNode } from "react";
import { spacing, useTheme } from "../../foundation/theme";
import { StyleSheet, View } from "../../foundation/trackedToolkit";
import { useSafeAreaInsets } from "../../platform/safeArea";
import { Gradient } from "./Gradient";

/** The coloured band at the top of a profile. It reaches under the status bar. */
export function GradientHero({ children }: { children?: ReactNode }) {
  // The start colour is also the band's background, because Gradient draws nothing until it has
  // been measured.
  const [start, end] = useTheme().colors.heroGradient;
  const { top } = useSafeAreaInsets();
  return (
    <View style={[styles.band, { paddingTop: top + spacing.lg, backgroundColor: start }]}>
      <Gradient name="heroGradient" from={{ stopColor: start }} to={{ stopColor: end }} slant={0.35} />
      {children}
    </View>
  );
}

const styles = StyleSheet.create({
  band: { alignItems: "center", paddingHorizontal: spacing.lg, paddingBottom: spacing.lg },
});
