/*
 * Gives the sign-in pages that have no header their scrolling frame, and reads the safe-area
 * insets itself so that a caller passes only its content.
 */
import type { ReactNode } from "react";
import { makeStyles, spacing } from "../../../foundation/theme";
import { ScrollView } from "../../../foundation/trackedToolkit";
import { useSafeAreaInsets } from "../../../platform/safeArea";
import { FORM_COLUMN } from "../../../uikit/frames/formColumn";
import { KeyboardFrame } from "../../../uikit/frames/KeyboardFrame";

/** A page without a header: one scrolling column that keeps clear of the keyboard and the system bars. */
export function Page({ centred = false, children }: { centred?: boolean; children: ReactNode }) {
  const styles = useStyles();
  // The top inset is a margin of the scroll view, so scrolled content stays below the status bar.
  // The bottom inset is padding inside the content, so the last element can be scrolled clear of
  // the bottom bar.
  const { top, bottom } = useSafeAreaInsets();
  return (
    <KeyboardFrame style={styles.frame}>
      <ScrollView
        keyboardShouldPersistTaps="handled"
        style={{ marginTop: top }}
        contentContainerStyle={[
          styles.content,
          { paddingBottom: bottom + spacing.xl },
          centred && styles.centred,
        ]}
      >
        {children}
      </ScrollView>
    </KeyboardFrame>
  );
}

/**
 * Without flexGrow short content would be only as tall as itself, and justifyContent would have no
 * spare height to centre it in.
 */
const useStyles = makeStyles(({ colors }) => ({
  frame: { backgroundColor: colors.background },
  content: { ...FORM_COLUMN, flexGrow: 1, paddingHorizontal: spacing.xl },
  centred: { justifyContent: "center", paddingTop: spacing.xl },
}));
