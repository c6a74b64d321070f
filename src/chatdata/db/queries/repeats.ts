import type { ChatMessage } from "../../model/message";
import type { Sql } from "../sql";
import { AT_ADDRESS } from "./clauses";
import { keyValueQueries } from "./keyValue";

// A sender who got no answer sends the message again, and only the first copy is stored. When the history is
// cut off between the two copies, the message has to stay for the sake of the second.

const PREFIX = "chat.repeatedAt.";
const KEY_OF_ROW = `'${PREFIX}' || conversation_id || ':' || sender_id || ':' || msg_id`;

/** In a query of messages, this is the time of the row's latest copy. */
export const LAST_SENT_AT = `coalesce((SELECT CAST(value AS INTEGER) FROM kv WHERE key = ${KEY_OF_ROW}), sent_at)`;

/** This query gives the ids of the messages in the conversation ?1 that came again after the time ?2. */
export const REPEATED_LATER = `SELECT id FROM (
    SELECT substr(key, length('${PREFIX}' || ?1) + 2) AS address FROM kv
    WHERE key > '${PREFIX}' || ?1 || ':' AND key < '${PREFIX}' || ?1 || ';' AND CAST(value AS INTEGER) > ?2
  ) CROSS JOIN messages
  WHERE conversation_id = ?1 AND sender_id = substr(address, 1, instr(address, ':') - 1)
    AND msg_id = substr(address, instr(address, ':') + 1)`;

export function repeatQueries(sql: Sql) {
  return {
    noteRepeat: ({
      conversationId,
      senderId,
      msgId,
      sentAt,
    }: Pick<ChatMessage, "conversationId" | "senderId" | "msgId" | "sentAt">) =>
      sql.run(
        `INSERT OR REPLACE INTO kv (key, value) SELECT ${KEY_OF_ROW}, ? FROM messages WHERE ${AT_ADDRESS} AND ${LAST_SENT_AT} < ?`,
        [String(sentAt), conversationId, senderId, msgId, sentAt],
      ),

    dropRepeatsOf: (conversationId: string) =>
      keyValueQueries(sql).deleteKvByPrefix(`${PREFIX}${conversationId}:`),
  };
}
