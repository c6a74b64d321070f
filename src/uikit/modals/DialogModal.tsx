/*
 * Shows a card over a dimmed window, centred or at the bottom. The window's insets become padding
 * around the card, which keeps it clear of the system bars. The backdrop is the card's sibling, so
 * a press on the card does not close the dialog.
 */
import type { ReactNode } from "react";
import { makeStyles, radius, spacing, useTheme } from "../../foundation/theme";
import { type StyleProp, View, type ViewStyle } from "../../foundation/trackedToolkit";
import { FORM_COLUMN } from "../frames/formColumn";
import { KeyboardFrame } from "../frames/KeyboardFrame";
import { AppModal } from "./AppModal";
import { Backdrop } from "./Backdrop";

interface DialogModalProps {
  visible: boolean;
  /**
   * Runs on a press on the backdrop and on the platform's request to go back. The dialog stays
   * until the caller clears `visible`.
   */
  onClose(): unknown;
  /**
   * Each value is also the name of a style, looked up as `styles[align]`, so a new value needs a
   * style to match.
   */
  align?: "center" | "bottom";
  cardStyle?: StyleProp<ViewStyle>;
  children?: ReactNode;
}

export function DialogModal({ visible, onClose, align = "center", cardStyle, children }: DialogModalProps) {
  const { colors } = useTheme();
  const styles = useStyles();
  return (
    <AppModal visible={visible} transparent onRequestClose={onClose}>
      {({ top, bottom }) => (
        <KeyboardFrame>
          <View
            style={[
              styles.area,
              styles[align],
              { paddingTop: top + spacing.lg, paddingBottom: bottom + spacing.lg },
            ]}
          >
            <Backdrop color={colors.overlay} onPress={onClose} />
            <View style={[styles.card, cardStyle]}>{children}</View>
          </View>
        </KeyboardFrame>
      )}
    </AppModal>
  );
}

/**
 * `flexShrink` lets the card become shorter than its content, and only then does its overflow
 * scroll.
 */
const useStyles = makeStyles(({ colors }) => ({
  area: { flex: 1, paddingHorizontal: spacing.lg },
  center: { justifyContent: "center" },
  bottom: { justifyContent: "flex-end" },
  card: {
    ...FORM_COLUMN,
    flexShrink: 1,
    gap: spacing.md,
    padding: spacing.lg,
    borderRadius: radius.lg,
    backgroundColor: colors.surface,
    // On a small screen with large type, the buttons at the end must still be within reach.
    overflowY: "auto",
  },
}));
