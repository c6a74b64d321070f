/*
 * Draws one line of a checklist: a round mark, a label that shrinks to fit, and an optional note.
 * The status alone picks the mark, the label's colour and its weight, and the row keeps no state,
 * so a caller moves a step along by passing another status.
 */
import { t } from "../../foundation/i18n/translate";
import { fontSize, fontWeight, lineHeight, makeStyles, spacing, useTheme } from "../../foundation/theme";
import { ActivityIndicator, Text, View } from "../../foundation/trackedToolkit";
import { IconCheck, IconClose } from "../icons/actions";

export type CheckStatus = "pending" | "running" | "done" | "failed" | "skipped";

/**
 * The values are names of theme colours, looked up at render so that they follow the theme.
 * "pending" and "skipped" share one colour, and they share the empty ring too, so only a note or
 * the label can tell them apart.
 */
const LABEL_COLORS = {
  pending: "muted",
  running: "ink",
  done: "inkSecondary",
  failed: "inkSecondary",
  skipped: "muted",
} as const;

/** One step of a job, with a mark of how it stands. */
export function CheckRow({ status, label, note }: { status: CheckStatus; label: string; note?: string }) {
  const { colors } = useTheme();
  const styles = useStyles();
  return (
    <View style={styles.row}>
      <Mark status={status} />
      <Text
        numberOfLines={1}
        adjustsFontSizeToFit
        minimumFontScale={0.65}
        style={[
          styles.label,
          status === "running" && styles.running,
          { color: colors[LABEL_COLORS[status]] },
        ]}
      >
        {label}
      </Text>
      {note ? (
        <Text numberOfLines={1} style={styles.note}>
          {note}
        </Text>
      ) : null}
    </View>
  );
}

/**
 * The finished states return early with an icon and a translated accessibility label, since the
 * icon alone carries the result. The other three fall through to the ring.
 */
function Mark({ status }: { status: CheckStatus }) {
  const { colors } = useTheme();
  const styles = useStyles();
  if (status === "done") {
    return (
      <View
        accessibilityRole="image"
        accessibilityLabel={t("common.done")}
        style={[styles.mark, styles.done]}
      >
        <IconCheck color={colors.cta} size={15} />
      </View>
    );
  }
  if (status === "failed") {
    return (
      <View
        accessibilityRole="image"
        accessibilityLabel={t("common.error")}
        style={[styles.mark, styles.failed]}
      >
        <IconClose color={colors.danger} size={14} />
      </View>
    );
  }
  // Only "running" puts a spinner inside the ring; the ring stays the same size, so the label does
  // not shift when the step starts.
  return (
    <View style={[styles.mark, styles.ring]}>
      {status === "running" && <ActivityIndicator color={colors.brand} size="small" />}
    </View>
  );
}

/**
 * Every mark is a 24-unit box with a radius of 12, a circle. The label takes the room that is
 * left, and a note may use up to 45% of the row, in the danger colour whatever the status.
 */
const useStyles = makeStyles(({ colors }) => ({
  row: { flexDirection: "row", alignItems: "center", gap: spacing.md, paddingVertical: spacing.sm },
  mark: { width: 24, height: 24, borderRadius: 12, alignItems: "center", justifyContent: "center" },
  ring: { borderWidth: 1.5, borderColor: colors.border },
  done: { backgroundColor: colors.ctaSoft },
  failed: { backgroundColor: colors.dangerBg },
  label: { flex: 1, fontSize: fontSize.md, lineHeight: lineHeight.md },
  running: { fontWeight: fontWeight.medium },
  note: { maxWidth: "45%", color: colors.danger, fontSize: fontSize.sm },
}));
