/*
 * Draws a pill with the number of new messages, its text cut short but its accessibility label
 * given the full count.
 */
import { t } from "../../foundation/i18n/translate";
import { fontSize, fontWeight, makeStyles } from "../../foundation/theme";
import { Text, View } from "../../foundation/trackedToolkit";

/**
 * The text never grows past three characters: 99 stays "99", while 100 and 2500 both become "99+".
 */
export function unreadCountLabel(count: number): string {
  return count > 99 ? "99+" : String(count);
}

export function UnreadCount({ count, muted }: { count: number; muted?: boolean }) {
  const styles = useStyles();
  // Zero and negative counts draw nothing, so callers need not check first.
  if (count <= 0) return null;
  return (
    <View
      accessibilityRole="image"
      accessibilityLabel={t("chats.marks.new", { count })}
      style={[styles.pill, muted && styles.muted]}
    >
      <Text style={styles.label}>{unreadCountLabel(count)}</Text>
    </View>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  pill: {
    minWidth: 22,
    height: 22,
    paddingHorizontal: 6,
    borderRadius: 11,
    backgroundColor: colors.brand,
    alignItems: "center",
    justifyContent: "center",
  },
  muted: { backgroundColor: colors.muted },
  label: { color: colors.onAccent, fontSize: fontSize.xs, fontWeight: fontWeight.bold },
}));
