import type { ReactNode } from "react";
import { makeStyles, radius, spacing, useTheme } from "../../foundation/theme";
import { type StyleProp, useWindowDimensions, View, type ViewStyle } from "../../foundation/trackedToolkit";
import { PAGE_COLUMN } from "../frames/pageColumn";
import { Appear } from "../motion/Appear";
import { AppModal } from "./AppModal";
import { Backdrop } from "./Backdrop";

interface BottomSheetProps {
  visible: boolean;
  onClose(): unknown;
  animationType?: "slide" | "fade";
  /** May change all but the bottom padding, which keeps the content clear of the navigation bar. */
  sheetStyle?: StyleProp<ViewStyle>;
  children?: ReactNode;
}

/** Below the content, above the navigation bar. */
export const SHEET_END = spacing.sm;

const SLIDE_SHARE_OF_WINDOW = 0.3;

export function BottomSheet({
  visible,
  onClose,
  animationType = "slide",
  sheetStyle,
  children,
}: BottomSheetProps) {
  const { colors } = useTheme();
  const styles = useStyles();
  const { height } = useWindowDimensions();
  // Only the sheet slides. A sliding window would drag the edge of its backdrop across the screen.
  const rise = animationType === "slide" ? height * SLIDE_SHARE_OF_WINDOW : 0;
  return (
    <AppModal isMenu visible={visible} transparent onRequestClose={onClose}>
      {({ bottom }) => (
        <View style={styles.window}>
          <Backdrop color={colors.overlay} onPress={onClose} />
          <Appear fromY={rise} style={[styles.sheet, sheetStyle, { paddingBottom: bottom + SHEET_END }]}>
            {children}
          </Appear>
        </View>
      )}
    </AppModal>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  window: { flex: 1, justifyContent: "flex-end", overflow: "hidden" },
  sheet: {
    ...PAGE_COLUMN,
    maxHeight: "80%",
    paddingTop: spacing.sm,
    borderTopLeftRadius: radius.lg,
    borderTopRightRadius: radius.lg,
    backgroundColor: colors.surface,
    overflow: "hidden",
  },
}));
