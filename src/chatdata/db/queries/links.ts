/*
 * Finds the messages whose text or entities might contain a link, for callers that then look for
 * the real ones. The reads share one condition and differ in what they return: a page of whole
 * messages, or the rich text of all candidates, with or without its time.
 */
import { withoutAbsent } from "../../../content/envelope/members";
import type { RichTextValue } from "../../../content/rich/value";
import type { MessageCursor } from "../../model/message";
import { number, text } from "../rows/columns";
import { parseEntities, rowToMessage } from "../rows/messageRow";
import type { Sql, SqlRow } from "../sql";
import { cursorWhere, IN_CONVERSATION, NEWEST_FIRST } from "./clauses";

export const MAY_HOLD_LINK = `(body LIKE '%http://%' OR body LIKE '%https://%' OR body LIKE '%www.%'
  OR entities LIKE '%"type":"link"%')`;

/** This selects every message that might hold a link; the caller finds the actual links in them. */
const LINK_CANDIDATES = `messages WHERE ${IN_CONVERSATION} AND kind IN ('text', 'media') AND deleted = 0
  AND ${MAY_HOLD_LINK}`;

export function linkQueries(sql: Sql) {
  return {
    /** Newest first. */
    getLinkCandidates(conversationId: string, cursor: MessageCursor | null | undefined, limit: number) {
      const before = cursorWhere(cursor);
      return sql.all(
        rowToMessage,
        `SELECT * FROM ${LINK_CANDIDATES} ${before.text} ${NEWEST_FIRST} LIMIT ?`,
        [conversationId, ...before.params, limit],
      );
    },

    getLinkCandidateTexts: (conversationId: string) =>
      sql.all(rowToRichText, `SELECT body, entities FROM ${LINK_CANDIDATES}`, [conversationId]),

    getLinkCandidateTimes: (conversationId: string) =>
      sql.all(
        (row) => ({ ...rowToRichText(row), sentAt: number(row.sent_at) }),
        `SELECT body, entities, sent_at FROM ${LINK_CANDIDATES}`,
        [conversationId],
      ),
  };
}

function rowToRichText(row: SqlRow): RichTextValue {
  return withoutAbsent({ body: text(row.body), entities: parseEntities(row.entities) });
}
