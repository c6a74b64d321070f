import { makeStyles, spacing } from "../../foundation/theme";
import { StyleSheet, View, type ViewProps } from "../../foundation/trackedToolkit";
import { useSafeAreaInsets } from "../../platform/safeArea";

/** One line of content: the composer's input, its buttons, the arrows of the search. */
export const PANEL_CONTENT_HEIGHT = 44;
export const PANEL_PADDING_H = spacing.md;
export const PANEL_PADDING_TOP = spacing.md;

/** An open keyboard covers the system's bar, so nothing has to keep clear of it. */
export function panelBottomPadding(bottomInset: number, keyboardOpen: boolean): number {
  return keyboardOpen ? spacing.md : Math.max(bottomInset + spacing.xs, spacing.md);
}

interface ThreadBottomPanelProps extends Pick<ViewProps, "style" | "children"> {
  keyboardOpen?: boolean;
}

/** Whatever stands under the messages has this one height, so that the list does not jump when it changes. */
export function ThreadBottomPanel({ keyboardOpen = false, style, children }: ThreadBottomPanelProps) {
  const styles = useStyles();
  const paddingBottom = panelBottomPadding(useSafeAreaInsets().bottom, keyboardOpen);
  const minHeight = PANEL_PADDING_TOP + PANEL_CONTENT_HEIGHT + paddingBottom;
  return <View style={[styles.panel, { paddingBottom, minHeight }, style]}>{children}</View>;
}

const useStyles = makeStyles(({ colors }) => ({
  panel: {
    flexDirection: "row",
    paddingTop: PANEL_PADDING_TOP,
    paddingHorizontal: PANEL_PADDING_H,
    borderTopWidth: StyleSheet.hairlineWidth,
    borderTopColor: colors.border,
    backgroundColor: colors.surface,
  },
}));
