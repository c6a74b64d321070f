import type { MessageCursor, StoredMessage } from "../../model/message";
import { rowToMessage } from "../rows/messageRow";
import type { Sql } from "../sql";
import { cursorWhere, NEWEST_FIRST } from "./clauses";

export interface MessageSearch {
  /** An FTS5 query whose words went through `foldText`. */
  match: string;
  conversationId?: string;
  /** The last hit of the previous page. */
  before?: MessageCursor;
  limit: number;
}

/**
 * To sort the hits, each one's page has to be read and decrypted. From this many on it is quicker to walk
 * back in time through an index, until a page of hits has been met.
 */
const MANY_HITS = 200;

const HITS = "SELECT rowid FROM messages_fts WHERE messages_fts MATCH ?";

export function searchQueries(sql: Sql, isSearchReady: () => boolean) {
  return {
    /** Newest first; hits are not ranked. */
    async searchMessages({ match, conversationId, before, limit }: MessageSearch): Promise<StoredMessage[]> {
      if (!isSearchReady()) return [];
      const hasManyHits = (await sql.number(`${HITS} LIMIT 1 OFFSET ${MANY_HITS}`, [match])) !== null;
      // NOT INDEXED leaves SQLite only the way by row id; the plus bars just that one.
      const hits = hasManyHits ? `WHERE +id IN (${HITS})` : `NOT INDEXED WHERE id IN (${HITS})`;
      const scope = conversationId === undefined ? [] : [conversationId];
      const cursor = cursorWhere(before);
      return sql.all(
        rowToMessage,
        `SELECT * FROM messages ${hits} AND deleted = 0 AND kind IN ('text', 'media')
         ${scope.length > 0 ? "AND conversation_id = ?" : ""} ${cursor.text} ${NEWEST_FIRST} LIMIT ?`,
        [match, ...scope, ...cursor.params, limit],
      );
    },
  };
}
