import type { MessageCursor, StoredMessage } from "../../model/message";
import { number } from "../rows/columns";
import { rowToMessage } from "../rows/messageRow";
import type { Sql, SqlFragment } from "../sql";
import { cursorWhere, KEPT, NEWEST_FIRST } from "./clauses";

export interface MessageSearch {
  /** An FTS5 query whose words went through `foldText`. */
  match: string;
  conversationId?: string;
  /** The last hit of the previous page. */
  before?: MessageCursor;
  limit: number;
}

/**
 * The newest messages are searched first. A frequent word fills its page among them, and so does not pay
 * for the many thousands of its older hits.
 */
const RECENT_MESSAGES = 2000;

/**
 * To sort the hits, each one's page has to be read and decrypted. From this many on it is quicker to walk
 * back in time through an index, until a page of hits has been met.
 */
const MANY_HITS = 200;

const HITS = "SELECT rowid FROM messages_fts WHERE messages_fts MATCH ?";
const SEARCHABLE = `deleted = 0 AND kind IN ('text', 'media') AND ${KEPT}`;

// In these queries a plus before a column keeps SQLite from going by that column's index.
export function searchQueries(sql: Sql, isSearchReady: () => boolean) {
  function searchRecent({ match, limit }: MessageSearch, scope: SqlFragment) {
    return sql.all(
      rowToMessage,
      `WITH recent AS (SELECT id FROM messages WHERE ${scope.text})
       SELECT * FROM messages
       WHERE ${scope.text} AND +id IN (${HITS} AND rowid >= (SELECT min(+id) FROM recent) AND +rowid IN recent)
         AND ${SEARCHABLE} ${NEWEST_FIRST} LIMIT ?`,
      [...scope.params, ...scope.params, match, limit],
    );
  }

  async function searchAll({ match, limit }: MessageSearch, scope: SqlFragment) {
    const hasManyHits = (await sql.number(`${HITS} LIMIT 1 OFFSET ${MANY_HITS}`, [match])) !== null;
    // NOT INDEXED forces SQLite to look the rows up by row id.
    const hits = hasManyHits ? `WHERE +id IN (${HITS})` : `NOT INDEXED WHERE id IN (${HITS})`;
    return sql.all(
      rowToMessage,
      `SELECT * FROM messages ${hits} AND ${scope.text} AND ${SEARCHABLE} ${NEWEST_FIRST} LIMIT ?`,
      [match, ...scope.params, limit],
    );
  }

  return {
    /** Newest first; hits are not ranked. */
    async searchMessages(search: MessageSearch): Promise<StoredMessage[]> {
      if (!isSearchReady()) return [];
      const scope = scopeOf(search);
      const horizon = await sql.first(
        (row) => [number(row.sent_at), number(row.id)],
        `SELECT sent_at, id FROM messages WHERE ${scope.text} ${NEWEST_FIRST} LIMIT 1 OFFSET ${RECENT_MESSAGES}`,
        scope.params,
      );
      if (!horizon) return searchRecent(search, scope);
      const page = await searchRecent(search, {
        text: `${scope.text} AND (sent_at, id) > (?, ?)`,
        params: [...scope.params, ...horizon],
      });
      return page.length === search.limit ? page : searchAll(search, scope);
    },
  };
}

/** The condition for the messages among which a page is looked for. */
function scopeOf({ conversationId, before }: MessageSearch): SqlFragment {
  const cursor = cursorWhere(before);
  return conversationId === undefined
    ? { text: `TRUE ${cursor.text}`, params: cursor.params }
    : { text: `conversation_id = ? ${cursor.text}`, params: [conversationId, ...cursor.params] };
}
