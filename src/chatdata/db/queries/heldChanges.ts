import type { HeldChange } from "../../writer/inputs";
import { storedRecord } from "../rows/columns";
import type { Sql } from "../sql";
import { KEPT } from "./clauses";
import { keyValueQueries } from "./keyValue";

const PREFIX = "chat.heldChange.";

const prefixOf = (conversationId: string) => `${PREFIX}${conversationId}:`;

const keyOf = (conversationId: string, senderId: string, msgId: string) =>
  `${prefixOf(conversationId)}${senderId}:${msgId}`;

/**
 * A placeholder does not know its message's id, so an edit or a deletion of that message has to wait for it.
 * A deletion also waits for a message that an import has yet to bring.
 */
export function heldChangeQueries(sql: Sql) {
  const { setKv, deleteKv, deleteKvByPrefix } = keyValueQueries(sql);

  return {
    /**
     * Placeholders in direct chats do not count: a message that is sent again has its newest text, and a
     * deleted one is never sent again. The "+" in the query makes SQLite read the few unparsed rows instead
     * of the whole conversation.
     */
    hasUnopenedFrom: async (conversationId: string, senderId: string) =>
      (await sql.number(
        `SELECT EXISTS (SELECT 1 FROM undecryptable WHERE conversation_id = ? AND sender_id = ? AND session_id != '')
         OR EXISTS (SELECT 1 FROM messages WHERE unparsed_payload IS NOT NULL AND +conversation_id = ? AND sender_id = ?
                    AND ${KEPT})`,
        [conversationId, senderId, conversationId, senderId],
      )) === 1,

    getHeldChange: (conversationId: string, senderId: string, msgId: string) =>
      sql.first((row) => storedRecord<HeldChange>(row.value), "SELECT value FROM kv WHERE key = ?", [
        keyOf(conversationId, senderId, msgId),
      ]),

    listHeldChanges: () =>
      sql.all((row) => storedRecord<HeldChange>(row.value), "SELECT value FROM kv WHERE key LIKE ?", [
        `${PREFIX}%`,
      ]),

    holdChange: (conversationId: string, senderId: string, msgId: string, change: HeldChange) =>
      setKv(keyOf(conversationId, senderId, msgId), JSON.stringify(change)),

    dropHeldChange: (conversationId: string, senderId: string, msgId: string) =>
      deleteKv(keyOf(conversationId, senderId, msgId)),

    dropHeldChangesOf: (conversationId: string) => deleteKvByPrefix(prefixOf(conversationId)),
  };
}
