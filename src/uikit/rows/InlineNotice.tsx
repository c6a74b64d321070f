/*
 * Shows a short centred message, announced as an alert, that rises 4 units as it fades in.
 */
import { fontSize, makeStyles, spacing } from "../../foundation/theme";
import { Text } from "../../foundation/trackedToolkit";
import { Appear } from "../motion/Appear";

/**
 * The entrance belongs to mounting, so a new `text` in a mounted notice replaces the old one
 * without motion.
 */
export function InlineNotice({ text }: { text: string }) {
  const styles = useStyles();
  return (
    <Appear fromY={4} fadesOut accessibilityRole="alert" style={styles.notice}>
      <Text style={styles.text}>{text}</Text>
    </Appear>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  notice: { marginBottom: spacing.lg },
  text: { color: colors.pendingText, fontSize: fontSize.sm, lineHeight: 18, textAlign: "center" },
}));
