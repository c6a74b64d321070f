/*
 * Lets the user pick a month from a bottom sheet that lists months under their years. The buckets
 * are grouped by year and flattened into one array, in which a number is a year and an object is a
 * month. Both the sticky positions and the drawn lines come from that array, so they stay in step.
 * Once laid out, the row of the current month scrolls the list to itself, and a press hands the
 * month's key to the caller.
 */
import { type ComponentRef, useRef } from "react";
import { formatMonthName } from "../../foundation/format/dates";
import { t } from "../../foundation/i18n/translate";
import { fontSize, makeStyles, spacing, useTheme } from "../../foundation/theme";
import { type LayoutChangeEvent, type ScrollView, Text, View } from "../../foundation/trackedToolkit";
import { BottomSheet } from "../../uikit/modals/BottomSheet";
import { SheetScrollView } from "../../uikit/modals/SheetScrollView";
import { SheetTitle } from "../../uikit/modals/SheetTitle";
import { IconCheck, ListRow, PanelCaption } from "../../uikit/UiKit";
import { groupBucketsByYear, type MonthBucket, monthKeyMonth } from "./months";

interface MonthPickerSheetProps {
  visible: boolean;
  buckets: readonly MonthBucket[];
  /**
   * Compared with the key of each bucket. With null no row matches, so nothing is ticked and the
   * list stays at its top.
   */
  current: number | null;
  /** The caller closes the sheet. */
  onSelect(month: number): void;
  onClose(): void;
}

/** The current month opens this far down, clear of the year that sticks above it. */
const CURRENT_MONTH_TOP = 96;

export function MonthPickerSheet({ visible, buckets, current, onSelect, onClose }: MonthPickerSheetProps) {
  const styles = useStyles();
  const list = useRef<ComponentRef<typeof ScrollView>>(null);
  // Two months of 2024 and one of 2023 give [2024, month, month, 2023, month].
  const lines = groupBucketsByYear(buckets).flatMap(({ year, months }) => [year, ...months]);
  // The positions of the years, [0, 3] in that example. They count the children of the scroll
  // view, so each line must draw exactly one child and nothing may be put before them.
  const yearLines = lines.flatMap((line, index) => (typeof line === "number" ? index : []));

  // A row at y = 500 scrolls the list to 404, and one at y = 60 to 0 instead of -36. It hangs on
  // the wrapper directly inside the list, because `layout.y` is relative to the parent.
  function reveal({ nativeEvent }: LayoutChangeEvent) {
    list.current?.scrollTo({ y: Math.max(0, nativeEvent.layout.y - CURRENT_MONTH_TOP), animated: false });
  }

  return (
    <BottomSheet visible={visible} onClose={onClose} sheetStyle={styles.sheet}>
      <SheetTitle text={t("sharedMedia.jumpToMonth")} />
      <SheetScrollView ref={list} stickyHeaderIndices={yearLines}>
        {lines.map((line) =>
          typeof line === "number" ? (
            <View key={`year:${line}`} style={styles.year}>
              <PanelCaption>{String(line)}</PanelCaption>
            </View>
          ) : (
            <View key={line.key} onLayout={line.key === current ? reveal : undefined}>
              <MonthRow bucket={line} isCurrent={line.key === current} onPress={() => onSelect(line.key)} />
            </View>
          ),
        )}
      </SheetScrollView>
    </BottomSheet>
  );
}

/**
 * The title names the month without its year, which the sticky line above supplies.
 */
function MonthRow({
  bucket,
  isCurrent,
  onPress,
}: {
  bucket: MonthBucket;
  isCurrent: boolean;
  onPress(): void;
}) {
  const { colors } = useTheme();
  const styles = useStyles();
  return (
    <ListRow
      variant="flat"
      dense
      regularTitle
      title={formatMonthName(monthKeyMonth(bucket.key))}
      titleColor={isCurrent ? colors.brand : colors.ink}
      selected={isCurrent}
      onPress={onPress}
      right={
        <View style={styles.trailing}>
          <Text style={styles.count}>{bucket.count}</Text>
          {isCurrent && <IconCheck color={colors.brand} size={18} />}
        </View>
      }
    />
  );
}

const useStyles = makeStyles(({ colors }) => ({
  sheet: { maxHeight: "70%" },
  year: { backgroundColor: colors.surface },
  trailing: { flexDirection: "row", alignItems: "center", gap: spacing.sm },
  count: { color: colors.muted, fontSize: fontSize.sm },
}));
