import { useEffect, useMemo, useRef, useState } from "react";
import type { ThreadItem } from "../../chatdata/thread/threadItems";
import { isMessageItem, threadItemKey } from "../../chatdata/thread/threadLookup";
import { setTimer } from "../../platform/clock";
import type { ListRef } from "./listGeometry";

/** The last of the newer pages arrives with the news that it is the last, and must not be scrolled past. */
const KEEP_POSITION_MS = 1000;

/** Tells the list what to hold still when rows are added at either end. `items` run newest first. */
export function useKeepInPlace(list: ListRef, items: readonly ThreadItem[], detached: boolean) {
  return {
    maintainScrollAtEnd: useFollowsEnd(detached),
    maintainVisibleContentPosition: useHeldRows(list, items),
  };
}

/** Whether a reader at the end is taken along to new rows: not while those are pages of history. */
function useFollowsEnd(detached: boolean): boolean {
  const [wasDetached, setWasDetached] = useState(detached);
  if (detached && !wasDetached) setWasDetached(true);
  useEffect(() => {
    if (wasDetached && !detached) return setTimer(() => setWasDetached(false), KEEP_POSITION_MS);
  }, [wasDetached, detached]);
  return !detached && !wasDetached;
}

/**
 * The list holds the top of the first row on screen that may be held. An older page moves the day's
 * divider up and may take the sender's name off what was the oldest message, so neither of those may.
 */
function useHeldRows(list: ListRef, items: readonly ThreadItem[]) {
  const oldestBefore = useRef<string>(undefined);
  useEffect(() => {
    const oldest = items.findLast(isMessageItem);
    oldestBefore.current = oldest && threadItemKey(oldest);
  }, [items]);

  return useMemo(() => {
    /** Then there may be no other row to hold. */
    function fillsScreen(key: string): boolean {
      const state = list.current?.getState();
      return !!state && (state.sizes.get(key) ?? 0) > state.scrollLength / 2;
    }
    function shouldRestorePosition(item: ThreadItem): boolean {
      const key = threadItemKey(item);
      return isMessageItem(item) && (key !== oldestBefore.current || fillsScreen(key));
    }
    return { data: true, size: true, shouldRestorePosition };
  }, [list]);
}
