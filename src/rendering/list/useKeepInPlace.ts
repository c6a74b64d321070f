import { useEffect, useMemo, useRef, useState } from "react";
import type { ThreadItem } from "../../chatdata/thread/threadItems";
import { isMessageItem, threadItemKey } from "../../chatdata/thread/threadLookup";
import { setTimer } from "../../platform/clock";
import type { ListRef } from "./listGeometry";

/**
 * The position is held a little longer, because the last newer page arrives just as the window attaches, and
 * must not be scrolled past.
 */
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
 * The list keeps the top of the first eligible row on screen in place. The day's divider and the oldest
 * message are not eligible: an older page moves the divider up, and may take the sender's name off that
 * message.
 */
function useHeldRows(list: ListRef, items: readonly ThreadItem[]) {
  const oldestBefore = useRef<string>(undefined);
  useEffect(() => {
    const oldest = items.findLast(isMessageItem);
    oldestBefore.current = oldest && threadItemKey(oldest);
  }, [items]);

  return useMemo(() => {
    /** A row that fills the screen has to be held, since there may be no other. */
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
