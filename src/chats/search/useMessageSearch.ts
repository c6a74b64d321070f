import { useCallback, useEffect, useRef, useState } from "react";
import { setTimer } from "../../platform/clock";
import { type MessageSearchResult, searchMessages } from "./searchMessages";

/** One search for each pause in typing, not one for each key. */
const SEARCH_DEBOUNCE_MS = 250;

export interface MessageSearch extends MessageSearchResult {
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
  let found: MessageSearchResult | undefined;
  let isLoading = false;
  let isStopped = false;

  async function load(read: () => Promise<MessageSearchResult>, warning: string) {
    isLoading = true;
    try {
      found = await read();
    } catch (error) {
      console.warn(warning, error);
    }
    isLoading = false;
    if (!isStopped) report({ ...found, loading: false });
  }

  async function withNextPage(pages: MessageSearchResult): Promise<MessageSearchResult> {
    const { hits, hasMore } = await searchMessages(query, { conversationId, after: pages.hits.at(-1) });
    return { ...pages, hits: [...pages.hits, ...hits], hasMore };
  }

  report({ loading: true });
  const cancelTimer = setTimer(
    () => void load(() => searchMessages(query, { conversationId }), "[chat] поиск не удался:"),
    SEARCH_DEBOUNCE_MS,
  );

  return {
    loadMore() {
      const pages = found;
      if (isStopped || isLoading || !pages?.hasMore) return;
      report({ loading: true });
      void load(() => withNextPage(pages), "[chat] поиск (следующая страница) не удался:");
    },
    stop() {
      isStopped = true;
      cancelTimer();
    },
  };
}
