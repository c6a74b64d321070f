/*
 * Parks edits and deletions as JSON in the kv table, under keys that name the conversation, the
 * sender and the message. Reads and drops go by the full key, by conversation or by the shared
 * prefix, so they depend on the key builders below. Holding a change writes it first and then
 * trims the older ones of its sender.
 */
import { MAX_UNSEEN_OF_SENDER } from "../../model/bookkeeping";
import type { HeldChange } from "../../writer/inputs";
import { storedRecord } from "../rows/columns";
import type { Sql } from "../sql";
import { keyValueQueries } from "./keyValue";

const PREFIX = "chat.heldChange.";

const prefixOf = (conversationId: string) => `${PREFIX}${conversationId}:`;

const keyOf = (conversationId: string, senderId: string, msgId: string) =>
  `${prefixOf(conversationId)}${senderId}:${msgId}`;

/**
 * An edit or a deletion can come before its message: that is a placeholder still, which does not know its id, or is
 * in a history that has yet to be imported.
 */
export function heldChangeQueries(sql: Sql) {
  const { setKv, deleteKv, deleteKvByPrefix } = keyValueQueries(sql);

  return {
    getHeldChange: (conversationId: string, senderId: string, msgId: string) =>
      sql.first((row) => storedRecord<HeldChange>(row.value), "SELECT value FROM kv WHERE key = ?", [
        keyOf(conversationId, senderId, msgId),
      ]),

    listHeldChanges: () =>
      sql.all((row) => storedRecord<HeldChange>(row.value), "SELECT value FROM kv WHERE key LIKE ?", [
        `${PREFIX}%`,
      ]),

    async holdChange(
      conversationId: string,
      senderId: string,
      msgId: string,
      change: HeldChange,
      heldAt: number,
    ) {
      // `heldAt` goes into the JSON because `pruneHeldChanges` compares it there.
      await setKv(keyOf(conversationId, senderId, msgId), JSON.stringify({ ...change, heldAt }));
      const ofSender = prefixOf(conversationId) + senderId;
      // The bounds cover the keys that start with the sender and a colon, since ";" directly
      // follows ":" in ASCII. Newest rows come first, OFFSET spares MAX_UNSEEN_OF_SENDER of them,
      // and LIMIT -1 means no upper limit, which SQLite's syntax needs before an OFFSET.
      await sql.run(
        `DELETE FROM kv WHERE rowid IN (
           SELECT rowid FROM kv WHERE key > ? AND key < ? ORDER BY rowid DESC LIMIT -1 OFFSET ?
         )`,
        [`${ofSender}:`, `${ofSender};`, MAX_UNSEEN_OF_SENDER],
      );
    },

    dropHeldChange: (conversationId: string, senderId: string, msgId: string) =>
      deleteKv(keyOf(conversationId, senderId, msgId)),

    dropHeldChangesOf: (conversationId: string) => deleteKvByPrefix(prefixOf(conversationId)),

    pruneHeldChanges: (before: number) =>
      sql.run("DELETE FROM kv WHERE key LIKE ? AND value ->> 'heldAt' < ?", [`${PREFIX}%`, before]),
  };
}
