/*
 * Draws the row that heads a month in the grid or list: the month's label beside a chevron, with
 * the whole row as one button. It holds no state and leaves to the caller what a press does.
 */
import { t } from "../../foundation/i18n/translate";
import { fontSize, fontWeight, makeStyles, spacing, useTheme } from "../../foundation/theme";
import { Pressable, Text } from "../../foundation/trackedToolkit";
import { IconChevronDown } from "../../uikit/UiKit";
import { monthLabel } from "./months";
import { MONTH_HEADER_HEIGHT } from "./sharedRows";

export function MonthHeader({ month, onPress }: { month: number; onPress(): void }) {
  const styles = useStyles();
  return (
    <Pressable
      role="button"
      accessibilityHint={t("sharedMedia.jumpToMonth")}
      onPress={onPress}
      style={styles.header}
    >
      <Text numberOfLines={1} style={styles.label}>
        {monthLabel(month)}
      </Text>
      <IconChevronDown color={useTheme().colors.muted} size={16} />
    </Pressable>
  );
}

/**
 * `TimelineRail` starts its rail below this same height constant, so a literal here could let the
 * header and the rail drift apart.
 */
const useStyles = makeStyles(({ colors }) => ({
  header: {
    height: MONTH_HEADER_HEIGHT,
    flexDirection: "row",
    alignItems: "center",
    gap: spacing.xs,
    paddingHorizontal: spacing.lg,
    backgroundColor: colors.background,
  },
  label: { color: colors.ink, fontSize: fontSize.sm, fontWeight: fontWeight.semibold },
}));
