import type { SqlConnection } from "../../platform/database";
import { MAY_HOLD_LINK } from "./queries/links";
import { createSql } from "./sql";

// None of these is part of the file's format, and no answer depends on one. Each spares a query that runs
// often from reading, and so decrypting, a whole table. They cost a write next to nothing: they either hold
// few rows, or grow at one end. A partial index serves only a query that spells out its condition.
const SPEED_INDEXES = {
  /** This index finds the newest hits of a search. */
  msg_time: "messages (sent_at)",
  /**
   * This index finds the unsent messages, which are looked for at every connect and whenever a thread gains
   * focus.
   */
  msg_unsent: "messages (status, sent_at) WHERE status = 'queued' OR status = 'sending'",
  msg_unparsed: "messages (id) WHERE unparsed_payload IS NOT NULL",
  /** This index lists the media messages, among which a deleted blob is looked for. */
  msg_media: "messages (id) WHERE kind = 'media'",
  /** These two find what a profile shows of a long conversation: its media and files, and its links. */
  msg_shared_media: "messages (conversation_id, sent_at) WHERE kind = 'media'",
  msg_shared_links: `messages (conversation_id, sent_at) WHERE ${MAY_HOLD_LINK}`,
  /** This index lists the files of a history that is cut off. */
  msg_files:
    "messages (conversation_id, media_path, media_thumb_path) WHERE media_path IS NOT NULL OR media_thumb_path IS NOT NULL",
  /** These three find the rows that are old enough to be pruned. */
  ingested_time: "ingested (at)",
  megolm_index_time: "megolm_indexes (sent_at)",
  undecryptable_time: "undecryptable (sent_at)",
};

/** Never fails: on a full disk the history must still open, however slowly. */
export async function installSpeedIndexes(connection: SqlConnection): Promise<void> {
  const statements = Object.entries(SPEED_INDEXES).map(
    ([name, definition]) => `CREATE INDEX IF NOT EXISTS ${name} ON ${definition}`,
  );
  try {
    await createSql(connection).atomically((sql) => sql.runAll(statements));
  } catch (error) {
    console.warn("[chat] индексы не построены:", error);
  }
}
