import type { LegendListState } from "@legendapp/list/react-native";
import { useEffect, useEffectEvent, useImperativeHandle, useRef, useState } from "react";
import type { ThreadItem } from "../../chatdata/thread/threadItems";
import { threadItemKey } from "../../chatdata/thread/threadLookup";
import type { NativeScrollEvent } from "../../foundation/trackedToolkit";
import { useLatest } from "../../foundation/useLatest";
import { onFrame } from "../../platform/clock";
import { isRowOnScreen, type ListRef, rowFrame } from "./listGeometry";
import type { MessageListProps } from "./messageListProps";
import { createMessageScroller } from "./messageScroller";
import { createVisibleRows } from "./visibleRows";

// All three in heights of the list.
/** This close to an end, the next page is asked for. */
export const LOAD_DISTANCE = 0.3;
const SCROLLED_AWAY_DISTANCE = 0.5;
/** A longer way is jumped: gliding would draw every row on it. */
const MAX_GLIDE_DISTANCE = 3;

/** Everything that follows from where the list stands, and everything that moves it. */
export function useListScrolling(
  list: ListRef,
  items: readonly ThreadItem[],
  props: MessageListProps,
  followsEnd: boolean,
) {
  const [scrolledAway, setScrolledAway] = useState(false);
  const latest = useLatest({ ...props, items });
  // A window that grows pulls the scroll position back, and if a panel below then grows too, the list is left short of
  // its end. The list hears of the pull after its new height, and takes it for the reader's wish.
  const end = useRef({ isKept: false, listHeight: 0 });
  const [endToReturnTo, returnToEnd] = useState<object>();
  const isReadersPlace = useRef(false);

  const [visibleRows] = useState(() =>
    createVisibleRows({
      rowsOnScreen: () => (list.current ? rowsOnScreen(list.current.getState()) : []),
      onVisibleChange: (visible) => latest.current.onVisibleChange?.(visible),
      onAnchorChange: (sentAt) => isReadersPlace.current && latest.current.onAnchorChange?.(sentAt),
    }),
  );
  const [scroller] = useState(() =>
    createMessageScroller({
      items: () => latest.current.items,
      scrollToRow: (key, viewPosition, isRetry) => scrollToRow(list, key, viewPosition, isRetry),
      hasArrived: (key) => !!list.current && isRowOnScreen(list.current.getState(), key),
      goOnToEnd: (key) => goOnToEnd(list, key),
      // The owner forgets what is visible when a jump starts, and a jump may end where it began.
      onSettled: () => visibleRows.look({ reportUnchanged: true }),
    }),
  );

  useImperativeHandle(
    props.ref,
    () => ({
      scrollToMessage(...target) {
        isReadersPlace.current = false;
        return scroller.scrollToMessage(...target);
      },
      isAtEnd: () =>
        !latest.current.detached && !!list.current?.getState().isWithinMaintainScrollAtEndThreshold,
    }),
    [scroller, latest, list],
  );
  useEffect(() => scroller.stop, [scroller]);
  useEffect(() => visibleRows.stop, [visibleRows]);

  function noteMove() {
    visibleRows.look();
    const state = list.current?.getState();
    setScrolledAway(!!state && !state.isFollowingEnd && heightsFromEnd(state) >= SCROLLED_AWAY_DISTANCE);
  }

  function noteLayout() {
    end.current.listHeight = list.current?.getState().scrollLength ?? 0;
    if (end.current.isKept) returnToEnd({});
    noteMove();
  }

  function noteScroll({ contentOffset, contentSize, layoutMeasurement }: NativeScrollEvent) {
    noteMove();
    if (layoutMeasurement.height === end.current.listHeight) {
      const distance = contentSize.height - contentOffset.y - layoutMeasurement.height;
      end.current.isKept = !props.detached && distance <= 1;
    }
    const state = list.current?.getState();
    const nearsEnd = !!state && heightsFromEnd(state) <= LOAD_DISTANCE;
    if (props.detached && nearsEnd && !scroller.isBusy()) props.onStartReached?.();
  }

  function yieldToReader() {
    isReadersPlace.current = true;
    scroller.giveWay();
  }

  function scrollToLatest() {
    yieldToReader();
    const state = list.current?.getState();
    const mayGlide = !!state && heightsFromEnd(state) <= MAX_GLIDE_DISTANCE && isMeasuredToEnd(state);
    // While the list does not follow its end, an older page that arrives during a glide would leave it short of there.
    void list.current?.scrollToEnd({ animated: mayGlide && followsEnd });
  }

  useOnNextFrame(items, noteMove);
  useOnNextFrame(endToReturnTo, () => void list.current?.scrollToEnd({ animated: false }));
  useOnNextFrame(props.scrollToLatestKey, scrollToLatest);

  return { scrolledAway, noteMove, noteLayout, noteScroll, scrollToLatest, yieldToReader };
}

/** Runs when the value has changed and the list has laid out what came with it. Not for the first value. */
function useOnNextFrame(value: unknown, action: () => void): void {
  const seen = useRef(value);
  const run = useEffectEvent(action);
  useEffect(() => {
    if (Object.is(value, seen.current)) return;
    const cancel = onFrame(() => {
      cancel();
      seen.current = value;
      run();
    });
    return cancel;
  }, [value]);
}

async function scrollToRow(
  list: ListRef,
  key: string,
  viewPosition: number,
  isRetry: boolean,
): Promise<void> {
  const state = list.current?.getState();
  const top = state?.positionByKey(key);
  const isNear =
    !!state && top !== undefined && Math.abs(top - state.scroll) <= MAX_GLIDE_DISTANCE * state.scrollLength;
  // For a key too, the list knows the fallback of an index, which is for a row that is taller than the screen.
  const target = { key, viewPosition: 1 - viewPosition, viewPositionFallback: "start" };
  await list.current?.scrollToKey({ ...target, animated: isNear && !isRetry });
}

function goOnToEnd(list: ListRef, key: string): void {
  const state = list.current?.getState();
  const frame = state && rowFrame(state, key);
  if (frame && state.contentLength - frame.y <= state.scrollLength) void list.current?.scrollToEnd();
}

function rowsOnScreen(state: LegendListState): ThreadItem[] {
  const rows: readonly ThreadItem[] = state.data;
  return rows
    .slice(state.start, state.end + 1)
    .filter((item) => isRowOnScreen(state, threadItemKey(item)))
    .reverse();
}

/**
 * A glide over rows whose heights are not known yet would leave the list short of its end. The last row does not count:
 * it may just have been sent, and glides in.
 */
function isMeasuredToEnd({ data, end, sizes }: LegendListState): boolean {
  return data.slice(end, -1).every((item) => sizes.has(threadItemKey(item)));
}

function heightsFromEnd({ distanceFromEnd, scrollLength }: LegendListState): number {
  return distanceFromEnd / Math.max(1, scrollLength);
}
