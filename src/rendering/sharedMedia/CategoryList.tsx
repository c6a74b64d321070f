/*
 * Shows one category of a conversation's shared media as a list of month headers and entries, with
 * tiles in rows for "media" and one entry per row otherwise. Loaded entries become `rows`, which
 * feed the list, while the timeline's buckets feed the month picker and the rail. A press on a
 * header opens the picker, and both picker and rail move the list through `jumpTo`. The grid's
 * heights are computed rather than measured, so the styles and the layout functions have to agree.
 */
import { memo, useMemo, useState } from "react";
import { t } from "../../foundation/i18n/translate";
import { fontSize, makeStyles, spacing, useTheme } from "../../foundation/theme";
import { ActivityIndicator, FlatList, Text, View } from "../../foundation/trackedToolkit";
import { usePageColumn } from "../../uikit/frames/pageColumn";
import { useLayoutSize } from "../../uikit/heroes/useLayoutSize";
import { useAnimatedValue } from "../../uikit/motion/animate";
import { PanelDivider } from "../../uikit/UiKit";
import { useFloatingMonth, useMonthJump, usePaging } from "./listBehaviour";
import { MonthHeader } from "./MonthHeader";
import { MonthPickerSheet } from "./MonthPickerSheet";
import { gridLayout, maxScroll, monthAtFraction, railYearMarks, shouldShowRail } from "./monthLayout";
import { monthLabel } from "./months";
import { type EntryActions, SharedEntry } from "./SharedEntry";
import { TILE_COLUMNS } from "./SharedMediaTile";
import { useSharedMedia, useSharedTimeline } from "./sharedMediaHooks";
import type { SharedMediaCategory } from "./sharedMediaLoading";
import { buildSharedRows, entryKey, gridRowOffsets, MONTH_HEADER_HEIGHT, type SharedRow } from "./sharedRows";
import { TimelineRail } from "./TimelineRail";

interface CategoryListProps extends EntryActions {
  conversationId: string;
  category: SharedMediaCategory;
}

/** Of the rail's travel; closer year marks would overlap. */
const MIN_YEAR_GAP = 0.06;
/** Screens of rows that stay mounted, the visible one among them. Tiles are costly, so they are few. */
const MOUNTED_SCREENS = 5;
/** More rows of tiles than this do not mount within a frame. */
const GRID_ROWS_AT_ONCE = 2;

/** One category, newest first, with the ways to move through its months. */
export function CategoryList({ conversationId, category, ...actions }: CategoryListProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  // While `hasMore` is set the footer shows the spinner even if nothing is loading, so an empty
  // first page is not taken for an empty category.
  const list = useSharedMedia(conversationId, category);
  const buckets = useSharedTimeline(conversationId, category);
  const { height: viewport, onLayout } = useLayoutSize();
  // Rounded down, so that a row of tiles is never wider than the column: three columns in 400
  // would give 133 each, 399 together.
  const tileSize = Math.floor(usePageColumn().width / TILE_COLUMNS);
  // The list writes its scroll position here and the rail reads it, so scrolling needs no state
  // change in this component.
  const scrollY = useAnimatedValue(0);
  // The month the picker opens at; null keeps it closed.
  const [pickerMonth, setPickerMonth] = useState<number | null>(null);

  const isGrid = category === "media";
  // Kept as one object until the tile size changes, because both layouts below depend on its
  // identity.
  const metrics = useMemo(() => ({ header: MONTH_HEADER_HEIGHT, tile: tileSize }), [tileSize]);
  const rows = useMemo(
    () => buildSharedRows(list.entries, isGrid ? TILE_COLUMNS : 1),
    [list.entries, isGrid],
  );
  const { offsets, lengths } = useMemo(() => gridRowOffsets(rows, metrics), [rows, metrics]);
  // Built from the buckets and not from the loaded rows, unlike `offsets`. The rail's fractions
  // refer to this layout.
  const layout = useMemo(() => gridLayout(buckets, TILE_COLUMNS, metrics), [buckets, metrics]);
  // The rail takes the place of the scroll indicator, which is hidden when this is true.
  const hasRail = isGrid && shouldShowRail(layout, viewport);

  const paging = usePaging(list);
  const floating = useFloatingMonth();
  // `jumpTo` is taken out because the rest is spread onto the list as props.
  const { jumpTo, ...jumping } = useMonthJump(list, rows, isGrid);

  // Without a month at that place `act` is not called: the rail then gets an empty label, and a
  // jump does nothing.
  function atFraction<Result>(fraction: number, act: (month: number) => Result): Result | undefined {
    const month = monthAtFraction(layout, viewport, fraction);
    return month === null ? undefined : act(month);
  }

  // The list trusts these numbers instead of measuring, so they must match the drawn heights. Only
  // the grid uses them; rows of other categories are measured. An index outside the rows gives
  // zeros.
  const placeOf = (_: unknown, index: number) => ({
    index,
    offset: offsets[index] ?? 0,
    length: lengths[index] ?? 0,
  });
  // A constant of its own, so that the null check below still holds inside the press handler.
  const floatingMonth = floating.month;

  return (
    <View style={styles.area} onLayout={onLayout} testID="shared-area">
      <FlatList
        {...paging}
        {...jumping}
        testID="shared-list"
        data={rows}
        keyExtractor={keyOf}
        renderItem={({ item, index }) => (
          <Row
            {...actions}
            row={item}
            followsItem={rows[index - 1]?.type === "item"}
            category={category}
            tileSize={tileSize}
            onPickMonth={setPickerMonth}
          />
        )}
        getItemLayout={isGrid ? placeOf : undefined}
        maxToRenderPerBatch={isGrid ? GRID_ROWS_AT_ONCE : undefined}
        windowSize={MOUNTED_SCREENS}
        viewabilityConfigCallbackPairs={floating.watchers}
        onScroll={({ nativeEvent }) => scrollY.setValue(nativeEvent.contentOffset.y)}
        scrollEventThrottle={16}
        showsVerticalScrollIndicator={!hasRail}
        contentContainerStyle={rows.length === 0 && styles.emptyContent}
        ListEmptyComponent={
          list.loading || list.hasMore ? undefined : <SharedEmpty text={t(`sharedMedia.empty.${category}`)} />
        }
        ListFooterComponent={
          list.loading || list.hasMore ? (
            <ActivityIndicator color={colors.brand} style={styles.footer} />
          ) : undefined
        }
      />
      {floatingMonth !== null && (
        <View style={styles.floating} testID="floating-month">
          <MonthHeader month={floatingMonth} onPress={() => setPickerMonth(floatingMonth)} />
        </View>
      )}
      {hasRail && (
        <TimelineRail
          scrollY={scrollY}
          maxScroll={maxScroll(layout, viewport)}
          marks={railYearMarks(layout, viewport, MIN_YEAR_GAP)}
          labelAt={(fraction) => atFraction(fraction, monthLabel) ?? ""}
          onJump={(fraction) => atFraction(fraction, jumpTo)}
        />
      )}
      <MonthPickerSheet
        visible={pickerMonth !== null}
        buckets={buckets}
        current={pickerMonth}
        onClose={() => setPickerMonth(null)}
        onSelect={(month) => {
          setPickerMonth(null);
          jumpTo(month);
        }}
      />
    </View>
  );
}

const keyOf = (row: SharedRow) => row.key;

interface RowProps extends EntryActions {
  row: SharedRow;
  /**
   * True when the row before is an item too, which puts dividers only between items: header, item,
   * item gives false, false, true.
   */
  followsItem: boolean;
  category: SharedMediaCategory;
  tileSize: number;
  onPickMonth(month: number): void;
}

/** Every page builds all rows anew, but their entries stay the same objects. */
const KeptEntry = memo(SharedEntry);

/**
 * `row` and `followsItem` are kept out of `entryProps`. Rows are built anew with each page, and
 * passing one on would redraw every memoised entry. The actions handed down must keep their
 * identity for the same reason.
 */
function Row({ row, followsItem, onPickMonth, ...entryProps }: RowProps) {
  const styles = useStyles();
  if (row.type === "header") return <MonthHeader month={row.month} onPress={() => onPickMonth(row.month)} />;
  if (row.type === "item") {
    return (
      <View style={styles.item}>
        {followsItem && <PanelDivider />}
        <KeptEntry {...entryProps} entry={row.entry} />
      </View>
    );
  }
  // The remaining kind is a row of tiles. Each is keyed by its entry, not by its place in the row.
  return (
    <View style={styles.tiles} testID="shared-row">
      {row.entries.map((entry) => (
        <KeptEntry {...entryProps} key={entryKey(entry)} entry={entry} />
      ))}
    </View>
  );
}

export function SharedEmpty({ text }: { text: string }) {
  return <Text style={useStyles().empty}>{text}</Text>;
}

/**
 * `floating` lies over the list, so its coming and going shifts no rows. `emptyContent` grows to
 * the full height, without which the empty text could not be centred.
 */
const useStyles = makeStyles(({ colors }) => ({
  area: { flex: 1 },
  tiles: { flexDirection: "row" },
  item: { backgroundColor: colors.surface },
  floating: { position: "absolute", top: 0, left: 0, right: 0 },
  footer: { padding: spacing.lg },
  emptyContent: { flexGrow: 1, justifyContent: "center" },
  empty: { padding: spacing.xxl, color: colors.muted, fontSize: fontSize.sm, textAlign: "center" },
}));
