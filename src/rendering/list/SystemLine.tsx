import { fontSize, spacing, useTheme } from "../../foundation/theme";
import { StyleSheet, Text, View } from "../../foundation/trackedToolkit";
import { JumpingDots } from "../../uikit/UiKit";

/** A remark of the app among the messages; with `loading`, about something that is still going on. */
export function SystemLine({ text, loading = false }: { text: string; loading?: boolean }) {
  const { colors } = useTheme();
  return (
    <View style={styles.line}>
      <Text style={[styles.text, { color: colors.muted }]}>{text}</Text>
      {loading && <JumpingDots color={colors.muted} />}
    </View>
  );
}

const styles = StyleSheet.create({
  line: {
    flexDirection: "row",
    alignItems: "center",
    alignSelf: "center",
    gap: spacing.xs,
    marginHorizontal: spacing.lg,
    marginVertical: 6,
  },
  text: { flexShrink: 1, minWidth: 0, textAlign: "center", fontSize: fontSize.xs },
});
