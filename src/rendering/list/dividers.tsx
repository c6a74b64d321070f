/*
 * Draws the lines that part the rows of a thread: one for a new day, one above the first unread
 * message. The day line has a separate component for each look, and `themed` picks between them,
 * while the unread line is the same component in both.
 */
import { t } from "../../foundation/i18n/translate";
import { fontSize, fontWeight, makeStyles, spacing, themed } from "../../foundation/theme";
import { StyleSheet, Text, View } from "../../foundation/trackedToolkit";

function PlainDayDivider({ label }: { label: string }) {
  const styles = useStyles();
  return <Text style={[styles.label, styles.day]}>{label}</Text>;
}

/**
 * The label keeps its natural width and the rule, with `flex: 1`, takes what is left of the row.
 */
function LogDayDivider({ label }: { label: string }) {
  const styles = useStyles();
  return (
    <View style={styles.logDay}>
      <Text style={styles.logLabel}>{`── ${label}`}</Text>
      <View style={styles.rule} />
    </View>
  );
}

export const DayDivider = themed({ zuna: PlainDayDivider, console: LogDayDivider }, "DayDivider");

/** Reaches past the inset of the list's rows, from edge to edge. */
export function UnreadDivider() {
  const styles = useStyles();
  return (
    <View style={styles.band}>
      <Text style={styles.label}>{t("chats.unreadDivider")}</Text>
    </View>
  );
}

/**
 * The negative side margin of `band` equals the `spacing.sm` padding that the message list gives
 * its cells. Change the two together, or the band will fall short of the edges or run past them.
 */
const useStyles = makeStyles(({ colors }) => ({
  label: { textAlign: "center", fontSize: fontSize.xs, fontWeight: fontWeight.semibold, color: colors.muted },
  day: { marginVertical: spacing.md },
  logDay: {
    flexDirection: "row",
    alignItems: "center",
    gap: spacing.sm,
    marginVertical: spacing.md,
    paddingHorizontal: spacing.md,
  },
  logLabel: { fontSize: fontSize.xs, color: colors.muted },
  rule: { flex: 1, height: StyleSheet.hairlineWidth, backgroundColor: colors.border },
  band: {
    marginHorizontal: -spacing.sm,
    marginVertical: spacing.sm,
    paddingVertical: spacing.xs,
    borderTopWidth: StyleSheet.hairlineWidth,
    borderBottomWidth: StyleSheet.hairlineWidth,
    borderColor: colors.border,
    backgroundColor: colors.surface,
  },
}));
