import { fontWeight, makeStyles, spacing, useTheme } from "../foundation/theme";
import { ActivityIndicator, Text, View } from "../foundation/trackedToolkit";
import { Note } from "../uikit/forms/Note";

interface ShownCodeProps {
  hint: string;
  code: string | undefined;
  /** A long code is set smaller, so that it stays on one line. */
  compact?: boolean;
}

/** A code that the user reads off this screen. A spinner stands in its place until it is known. */
export function ShownCode({ hint, code, compact }: ShownCodeProps) {
  const { colors } = useTheme();
  const styles = useStyles();
  return (
    <View style={styles.block}>
      <Note>{hint}</Note>
      {code ? (
        <Text selectable style={[styles.code, compact && styles.compact]}>
          {code}
        </Text>
      ) : (
        <ActivityIndicator color={colors.brand} />
      )}
    </View>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  block: { alignItems: "center", gap: spacing.xs, marginVertical: spacing.sm },
  code: {
    color: colors.ink,
    fontSize: 28,
    lineHeight: 36,
    fontWeight: fontWeight.bold,
    fontVariant: ["tabular-nums"],
    letterSpacing: 3,
  },
  compact: { fontSize: 20, lineHeight: 28, letterSpacing: 0 },
}));
