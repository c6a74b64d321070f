import { useEffect, useRef, useState } from "react";
import type { FlatList } from "../../foundation/trackedToolkit";
import { setTimer } from "../../platform/clock";
import { monthStart } from "./months";
import type { SharedMediaList } from "./sharedMediaHooks";
import { headerIndexOf, rowMonth, type SharedRow } from "./sharedRows";

interface SeenRow {
  item: SharedRow;
  index: number | undefined;
}

const END_THRESHOLD_SCREENS = 0.5;
const SCROLL_RETRY_MS = 50;

/**
 * A list reports its end only once for each length, but a page of links may add nothing. So the length
 * at the last report is kept, and pages are read until the list has grown beyond it.
 */
export function usePaging({ entries, next, loadMore }: SharedMediaList) {
  const [lengthAtEnd, setLengthAtEnd] = useState(0);
  const isStillAtEnd = entries.length <= lengthAtEnd;

  useEffect(() => {
    if (next && isStillAtEnd) void loadMore();
  }, [next, isStillAtEnd, loadMore]);

  return {
    onEndReachedThreshold: END_THRESHOLD_SCREENS,
    onEndReached() {
      setLengthAtEnd(entries.length);
      void loadMore();
    },
  };
}

/** The month of the topmost rows, or null while a real header stands at or near the top. */
export function useFloatingMonth() {
  const [month, setMonth] = useState<number | null>(null);
  const [watchers] = useState(() => {
    const top: { half?: SharedRow; glimpse?: SharedRow } = {};
    const watch = (name: keyof typeof top, itemVisiblePercentThreshold: number) => ({
      viewabilityConfig: { itemVisiblePercentThreshold },
      onViewableItemsChanged({ viewableItems }: { viewableItems: SeenRow[] }) {
        top[name] = firstByIndex(viewableItems)?.item;
        const { half, glimpse } = top;
        setMonth(
          half && glimpse && half.type !== "header" && glimpse.type !== "header" ? rowMonth(half) : null,
        );
      },
    });
    return [watch("half", 50), watch("glimpse", 1)];
  });
  return { month, watchers };
}

function firstByIndex(tokens: readonly SeenRow[]): SeenRow | undefined {
  const placed = tokens.filter(({ index }) => typeof index === "number");
  return placed.sort((a, b) => (a.index ?? 0) - (b.index ?? 0))[0];
}

/** Loads down to a month, and scrolls to its header once the list has laid the new rows out. */
export function useMonthJump(
  { loading, loadThrough }: SharedMediaList,
  rows: readonly SharedRow[],
  isGrid: boolean,
) {
  const ref = useRef<FlatList<SharedRow>>(null);
  const [pendingMonth, setPendingMonth] = useState<number>();
  const [laidOutRows, setLaidOutRows] = useState(0);

  // A list that measures its rows does not grow by new ones until it is scrolled towards them.
  const isLaidOut = !isGrid || laidOutRows === rows.length;

  useEffect(() => {
    if (pendingMonth === undefined || !isLaidOut) return;
    const index = headerIndexOf(rows, pendingMonth);
    if (index >= 0) ref.current?.scrollToIndex({ index, animated: false });
    if (index >= 0 || !loading) setPendingMonth(undefined);
  }, [pendingMonth, isLaidOut, rows, loading]);

  return {
    ref,
    jumpTo: (month: number) => void loadThrough(monthStart(month)).then(() => setPendingMonth(month)),
    onContentSizeChange: () => setLaidOutRows(rows.length),
    /** Rows that are measured have no place until the list has come near them. */
    onScrollToIndexFailed({ index, averageItemLength }: { index: number; averageItemLength: number }) {
      ref.current?.scrollToOffset({ offset: averageItemLength * index, animated: false });
      const month = rows[index] && rowMonth(rows[index]);
      setTimer(() => setPendingMonth(month), SCROLL_RETRY_MS);
    },
  };
}
