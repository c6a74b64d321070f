import type { ReactNode } from "react";
import { makeStyles, radius, spacing } from "../../foundation/theme";
import { type StyleProp, StyleSheet, View, type ViewStyle } from "../../foundation/trackedToolkit";
import { useSafeAreaInsets } from "../../platform/safeArea";
import { PAGE_COLUMN } from "../../uikit/frames/pageColumn";

/** The map fills the page, and its card comes last among the children. */
export function MapPage({ children }: { children: ReactNode }) {
  return <View style={useStyles().page}>{children}</View>;
}

export function MapCard({ style, children }: { style?: StyleProp<ViewStyle>; children: ReactNode }) {
  const { bottom } = useSafeAreaInsets();
  return <View style={[useStyles().card, { paddingBottom: bottom + spacing.sm }, style]}>{children}</View>;
}

const useStyles = makeStyles(({ colors }) => ({
  page: { flex: 1, justifyContent: "flex-end", backgroundColor: colors.surfaceMuted },
  card: {
    ...PAGE_COLUMN,
    paddingTop: spacing.sm,
    borderTopLeftRadius: radius.lg,
    borderTopRightRadius: radius.lg,
    borderTopWidth: StyleSheet.hairlineWidth,
    borderColor: colors.border,
    backgroundColor: colors.surface,
    // Without a graphics card, Chromium leaves out as much of the map's top as an opaque, square card
    // covers of its bottom.
    opacity: 0.999,
  },
}));
