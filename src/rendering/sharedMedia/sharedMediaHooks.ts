/*
 * React hooks that give a screen the counts, the month timeline and the entries of a
 * conversation's shared media, and keep them current. Counts and timeline pass through useLoaded,
 * while the entries live in a list store of their own. All of them hand their reload to
 * useReloads, which decides when to read again. Media patches from the chat store are laid over
 * the loaded entries without another read.
 */
import { useCallback, useEffect, useMemo, useState } from "react";
import { useChatStore } from "../../chatdata/chatData";
import { withMediaPatch } from "../../chatdata/store/mediaPatch";
import { untilDone } from "../../foundation/async/retries";
import type { Stop } from "../../foundation/async/stop";
import { useLatest } from "../../foundation/useLatest";
import { setTimer } from "../../platform/clock";
import { useFocusEffect } from "../../platform/navigation";
import { useStore } from "../../platform/store";
import type { MonthBucket } from "./months";
import { createSharedListStore, type SharedListState } from "./sharedListStore";
import {
  EMPTY_SHARED_COUNTS,
  loadSharedCounts,
  loadSharedTimeline,
  SHARED_PAGE,
  type SharedCounts,
  type SharedMediaCategory,
} from "./sharedMediaLoading";

export type SharedMediaList = Omit<SharedListState, "reload"> & { hasMore: boolean };

/** Messages change in bursts; one reload at the end of a burst is enough. */
const RELOAD_DELAY_MS = 300;
/**
 * One constant array, so that callers do not see a new value at every render while nothing is
 * loaded.
 */
const NO_BUCKETS: readonly MonthBucket[] = [];

export function useSharedCounts(conversationId: string): SharedCounts {
  // The identity of this callback marks which results are current in useLoaded. A new function at
  // every render would discard each result and start another read.
  const load = useCallback(() => loadSharedCounts(conversationId), [conversationId]);
  return (
    useLoaded(conversationId, load, "[sharedMedia] не удалось посчитать вкладки:") ?? EMPTY_SHARED_COUNTS
  );
}

export function useSharedTimeline(
  conversationId: string,
  category: SharedMediaCategory,
): readonly MonthBucket[] {
  const load = useCallback(() => loadSharedTimeline(conversationId, category), [conversationId, category]);
  return (
    useLoaded(conversationId, load, `[sharedMedia] не удалось посчитать месяцы вкладки ${category}:`) ??
    NO_BUCKETS
  );
}

export function useSharedMedia(
  conversationId: string,
  category: SharedMediaCategory,
  pageSize = SHARED_PAGE,
): SharedMediaList {
  // Another conversation, category or page size gets a new store, which starts empty. Its reload
  // is new too, so useReloads starts over with it, and a late read for the old store cannot reach
  // this one.
  const store = useMemo(
    () => createSharedListStore(conversationId, category, pageSize),
    [conversationId, category, pageSize],
  );
  const { reload, entries: loaded, ...list } = useStore(store);
  const patches = useChatStore((state) => state.mediaPatches);
  useReloads(conversationId, reload, `[sharedMedia] не удалось прочитать вкладку ${category}:`);

  const entries = useMemo(
    () =>
      loaded.map((entry) => {
        const message = withMediaPatch(entry.message, patches);
        // An entry whose message is unchanged stays the same object, so that a patch to one
        // message does not make the others look new.
        return message === entry.message ? entry : { ...entry, message };
      }),
    [loaded, patches],
  );
  return { ...list, entries, hasMore: list.next !== null };
}

/** Hands out only results of the present `load`, never the last or a late one of the `load` before. */
function useLoaded<Value>(conversationId: string, load: () => Promise<Value>, warning: string) {
  const [result, setResult] = useState<{ load: unknown; value: Value }>();
  const latestLoad = useLatest(load);
  const reload = useCallback(async () => {
    const value = await load();
    if (latestLoad.current === load) setResult({ load, value });
  }, [load, latestLoad]);
  useReloads(conversationId, reload, warning);
  return result?.load === load ? result.value : undefined;
}

/** Reloads at every focus of the screen and, focused or not, after messages have changed or been deleted. */
function useReloads(conversationId: string, reload: () => Promise<void>, warning: string): void {
  // The callback has to stay the same between renders, or the focus effect would run again and
  // reload each time.
  useFocusEffect(useCallback(() => untilDone(reload, warning), [reload, warning]));

  useEffect(() => {
    let stopReload: Stop | undefined;
    const unsubscribe = useChatStore.subscribe((state, before) => {
      // Compared by reference, so changes that touch neither the messages nor the deletions of
      // this conversation cause no read.
      const isSame =
        state.messages[conversationId] === before.messages[conversationId] &&
        state.deletions[conversationId] === before.deletions[conversationId];
      if (isSame) return;
      // Holds either the waiting timer or the reload already running, and a new change stops
      // whichever it is. Changes at 0, 200 and 400 ms thus lead to one reload at 700 ms.
      stopReload?.();
      stopReload = setTimer(() => {
        stopReload = untilDone(reload, warning);
      }, RELOAD_DELAY_MS);
    });
    return () => {
      unsubscribe();
      stopReload?.();
    };
  }, [conversationId, reload, warning]);
}
