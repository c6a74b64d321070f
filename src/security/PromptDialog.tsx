/*
 * Frames a question to the user as a dialog: a centred title, a hint and whatever controls the
 * caller passes in. It keeps no state, so the caller decides when it is visible and must hide it
 * in answer to onClose.
 */
import type { ReactNode } from "react";
import { fontSize, fontWeight, lineHeight, makeStyles } from "../foundation/theme";
import { Text } from "../foundation/trackedToolkit";
import { Note } from "../uikit/forms/Note";
import { DialogModal } from "../uikit/modals/DialogModal";

interface PromptDialogProps {
  visible: boolean;
  title: string;
  hint: string;
  /**
   * The result is ignored, so an async handler has to deal with its own failures.
   */
  onClose(): unknown;
  children: ReactNode;
}

/** The card that asks for a PIN, a key, a code or a password. */
export function PromptDialog({ visible, title, hint, onClose, children }: PromptDialogProps) {
  const styles = useStyles();
  return (
    <DialogModal visible={visible} onClose={onClose}>
      <Text accessibilityRole="header" style={styles.title}>
        {title}
      </Text>
      <Note>{hint}</Note>
      {children}
    </DialogModal>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  title: {
    color: colors.ink,
    fontSize: fontSize.lg,
    lineHeight: lineHeight.lg,
    fontWeight: fontWeight.bold,
    textAlign: "center",
  },
}));
