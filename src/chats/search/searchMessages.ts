import { chatDbLazy, isMessageSearchReady } from "../../chatdata/db/handle";
import type { StoredMessage } from "../../chatdata/model/message";
import { buildFtsQuery, searchTerms } from "./query";

export const SEARCH_PAGE = 30;

export interface MessageSearchResult {
  /** Newest first. */
  hits: StoredMessage[];
  /** For highlighting. */
  terms: string[];
  /** The page came back full, so another may follow. */
  hasMore: boolean;
  /** This device's database has no full-text index. */
  unavailable: boolean;
}

interface PageOptions {
  conversationId?: string;
  /** The last hit of the page before. */
  after?: StoredMessage;
}

export async function searchMessages(
  query: string,
  { conversationId, after }: PageOptions = {},
): Promise<MessageSearchResult> {
  const match = buildFtsQuery(query);
  const terms = searchTerms(query);
  if (!match) return { hits: [], terms, hasMore: false, unavailable: false };

  const before = after && { sentAt: after.sentAt, dbId: after.dbId };
  const hits = await chatDbLazy.searchMessages({ match, conversationId, before, limit: SEARCH_PAGE });
  // Whether search is available is asked only now, because the search itself may have opened the database.
  return { hits, terms, hasMore: hits.length === SEARCH_PAGE, unavailable: !isMessageSearchReady() };
}
