import type { ReactNode } from "react";
import { makeStyles, spacing } from "../../../foundation/theme";
import { ScrollView, View } from "../../../foundation/trackedToolkit";
import { useSafeAreaInsets } from "../../../platform/safeArea";
import { KeyboardFrame } from "../../../uikit/frames/KeyboardFrame";

/** On a tablet a form stays about as wide as on a large phone. */
const MAX_COLUMN_WIDTH = 420;

/** A page without a header: one scrolling column that keeps clear of the keyboard and the system bars. */
export function Page({ centred = false, children }: { centred?: boolean; children: ReactNode }) {
  const styles = useStyles();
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
        <View style={styles.column}>{children}</View>
      </ScrollView>
    </KeyboardFrame>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  frame: { backgroundColor: colors.background },
  content: { flexGrow: 1, alignItems: "center", paddingHorizontal: spacing.xl },
  centred: { justifyContent: "center", paddingTop: spacing.xl },
  column: { width: "100%", maxWidth: MAX_COLUMN_WIDTH },
}));
