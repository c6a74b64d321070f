import { pillText } from "../../engine/typing/typingRules";
import { useTypingStore } from "../../engine/typing/typingStore";
import { makeStyles, radius, spacing } from "../../foundation/theme";
import { StyleSheet, View } from "../../foundation/trackedToolkit";
import { SystemLine } from "../../rendering/list/SystemLine";

/** Floats over the newest messages and tells what is on its way: the peer is typing, messages are being read in. */
export function StatusPill({ pendingDecryption }: { pendingDecryption: number }) {
  const styles = useStyles();
  const activity = useTypingStore((state) => state.activity);
  const text = pillText({ pendingDecryption, activity });
  if (!text) return null;
  return (
    <View role="status" style={styles.pill}>
      <SystemLine text={text} loading />
    </View>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  pill: {
    position: "absolute",
    bottom: spacing.xs,
    alignSelf: "center",
    borderWidth: StyleSheet.hairlineWidth,
    borderColor: colors.border,
    borderRadius: radius.pill,
    backgroundColor: colors.surface,
    pointerEvents: "none",
  },
}));
