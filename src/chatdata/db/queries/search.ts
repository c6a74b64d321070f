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

export function searchQueries(sql: Sql, isSearchReady: () => boolean) {
  return {
    /** Newest first; hits are not ranked. */
    async searchMessages({ match, conversationId, before, limit }: MessageSearch): Promise<StoredMessage[]> {
      if (!isSearchReady()) return [];
      const scope = conversationId === undefined ? [] : [conversationId];
      const cursor = cursorWhere(before);
      return sql.all(
        rowToMessage,
        `SELECT * FROM messages
         WHERE id IN (SELECT rowid FROM messages_fts WHERE messages_fts MATCH ?)
           AND deleted = 0 AND kind IN ('text', 'media')
           ${scope.length > 0 ? "AND conversation_id = ?" : ""} ${cursor.text}
         ${NEWEST_FIRST} LIMIT ?`,
        [match, ...scope, ...cursor.params, limit],
      );
    },
  };
}
