import { useCallback, useEffect, useState } from "react";
import { addrKey } from "../../chatdata/model/message";
import { adjacentHitIndex, hitIndexAt, searchPositionLine } from "../../chats/search/hitPosition";
import { useMessageSearch } from "../../chats/search/useMessageSearch";
import { useMainNavigation, useRouteParams } from "../../routes/routes";
import type { JumpToAddress } from "../reading/jumper";
import type { DraftStore } from "../sending/draftStore";
import type { ThreadSearchBarProps } from "./ThreadSearchBar";

export interface ThreadSearch {
  isOpen: boolean;
  open(): void;
  close(): void;
  bar: Omit<ThreadSearchBarProps, "keyboardOpen">;
  terms: readonly string[];
  /** The `addrKey` of the current hit. */
  hitKey: string | undefined;
  /** Scrolling by hand moves the position among the hits. */
  onScrolledTo(sentAt: number | null): void;
}

/** The next page is fetched this many hits before the last, so that the arrow never has to wait. */
const PREFETCH_HITS = 2;

export function useThreadSearch(
  conversationId: string,
  draft: DraftStore,
  jumpToAddress: JumpToAddress,
  isJumping: () => boolean,
): ThreadSearch {
  // Undefined while the search is closed.
  const [query, setQuery] = useState<string>();
  const [anchor, setAnchor] = useState<number>();
  const { hits, newest, terms, loading, unavailable, hasMore, loadMore } = useMessageSearch(
    query ?? "",
    conversationId,
  );
  const isOpen = query !== undefined;

  const open = useCallback(() => setQuery((typed = "") => typed), []);
  useStartSearchParam(open);

  const firstHit = isOpen ? newest : undefined;
  useEffect(() => {
    if (!firstHit) return;
    setAnchor(firstHit.sentAt);
    void jumpToAddress(firstHit);
  }, [firstHit, jumpToAddress]);

  const onScrolledTo = useCallback(
    (sentAt: number | null) => {
      if (!isJumping()) setAnchor(sentAt ?? undefined);
    },
    [isJumping],
  );

  const closeThreadSearch = useCallback(() => {
    setQuery(undefined);
    setAnchor(undefined);
  }, []);

  // Whoever replies to a hit or edits it needs the composer, and the search has its place.
  useEffect(
    () => draft.subscribe((now, before) => now.timesBegun > before.timesBegun && closeThreadSearch()),
    [draft, closeThreadSearch],
  );

  function goToSearchHit(hitIndex: number | undefined) {
    const hit = hitIndex !== undefined && hits[hitIndex];
    if (!hit) return;
    setAnchor(hit.sentAt);
    void jumpToAddress(hit);
    if (hitIndex >= hits.length - PREFETCH_HITS) loadMore();
  }

  const index = hitIndexAt(hits, anchor);
  const current = hits[index];
  const older = adjacentHitIndex(hits, anchor, "older");
  const newer = adjacentHitIndex(hits, anchor, "newer");

  return {
    isOpen,
    open,
    close: closeThreadSearch,
    terms,
    hitKey: current && addrKey(current),
    onScrolledTo,
    bar: {
      query: query ?? "",
      onQueryChange: setQuery,
      line: searchPositionLine({
        query: query ?? "",
        index,
        total: hits.length,
        hasMore,
        loading,
        unavailable,
      }),
      loading,
      canOlder: older !== undefined,
      canNewer: newer !== undefined,
      onOlder: () => goToSearchHit(older),
      onNewer: () => goToSearchHit(newer),
      onReturn: current && (() => goToSearchHit(index)),
    },
  };
}

/** The route parameter is cleared once the search has opened, so that the same request can be made again. */
function useStartSearchParam(open: () => void): void {
  const navigation = useMainNavigation();
  const { startSearch } = useRouteParams<"ChatThread">();
  useEffect(() => {
    if (!startSearch) return;
    open();
    navigation.setParams({ startSearch: undefined });
  }, [navigation, startSearch, open]);
}
