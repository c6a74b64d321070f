import { useCallback, useEffect, useRef, useState } from "react";
import { useChatStore } from "../../chatdata/chatData";
import { chatDbLazy } from "../../chatdata/db/handle";
import type { StoredMessage } from "../../chatdata/model/message";
import { bestEffort } from "../../foundation/async/bestEffort";
import { setTimer } from "../../platform/clock";
import { type MessageSearchResult, searchMessages } from "./searchMessages";

/** One search for each pause in typing, not one for each key. */
const SEARCH_DEBOUNCE_MS = 250;

interface Found extends MessageSearchResult {
  /** The first hit of the query. It stays when that message is deleted, so that no reader is led to the next one. */
  newest?: StoredMessage;
}

export interface MessageSearch extends Found {
  loading: boolean;
  loadMore(): void;
}

type SearchState = Omit<MessageSearch, "loadMore">;

const IDLE: SearchState = { hits: [], terms: [], hasMore: false, unavailable: false, loading: false };

/** The hits of the query before stay until those of the new one have come. */
export function useMessageSearch(query: string, conversationId?: string): MessageSearch {
  const [state, setState] = useState(IDLE);
  const run = useRef<SearchRun>(undefined);

  useEffect(() => {
    if (query.trim() === "") {
      setState((before) => (before.unavailable ? { ...IDLE, unavailable: true } : IDLE));
      return undefined;
    }
    run.current = startSearch(query, conversationId, (patch) =>
      setState((before) => ({ ...before, ...patch })),
    );
    return run.current.stop;
  }, [query, conversationId]);

  const loadMore = useCallback(() => run.current?.loadMore(), []);
  return { ...state, loadMore };
}

type SearchRun = ReturnType<typeof startSearch>;

/** The search for one query, with all its pages. Once stopped it reports nothing, whatever is under way. */
function startSearch(
  query: string,
  conversationId: string | undefined,
  report: (patch: Partial<SearchState>) => void,
) {
  let found: Found | undefined;
  let isLoading = false;
  let isStopped = false;

  async function loadPage(warning: string) {
    isLoading = true;
    try {
      const page = await searchMessages(query, { conversationId, after: found?.hits.at(-1) });
      found = found
        ? { ...found, hits: [...found.hits, ...page.hits], hasMore: page.hasMore }
        : { ...page, newest: page.hits[0] };
    } catch (error) {
      console.warn(warning, error);
    }
    isLoading = false;
    if (!isStopped) report({ ...found, loading: false });
  }

  async function dropDeleted() {
    if (!found) return;
    const { hits } = found;
    const rows = await chatDbLazy.getMessagesByDbIds(hits.map(({ dbId }) => dbId));
    const left = new Set(rows.filter(({ deleted }) => !deleted).map(({ dbId }) => dbId));
    const gone = new Set(hits.filter(({ dbId }) => !left.has(dbId)));
    // Another page may have come meanwhile.
    found = { ...found, hits: found.hits.filter((hit) => !gone.has(hit)) };
    if (!isStopped) report({ hits: found.hits });
  }

  report({ loading: true });
  const cancelTimer = setTimer(() => void loadPage("[chat] поиск не удался:"), SEARCH_DEBOUNCE_MS);
  const stopWatching = useChatStore.subscribe(({ deletions }, before) => {
    if (deletions !== before.deletions) bestEffort(dropDeleted(), "[chat] удалённое осталось в поиске:");
  });

  return {
    loadMore() {
      if (isStopped || isLoading || !found?.hasMore) return;
      report({ loading: true });
      void loadPage("[chat] поиск (следующая страница) не удался:");
    },
    stop() {
      isStopped = true;
      cancelTimer();
      stopWatching();
    },
  };
}
