/*
 * Remembers sent commands as JSON in kv, under their conversation and time, so that they can be
 * looked up by exact time until they are pruned.
 */
import type { SentCommand } from "../../model/bookkeeping";
import { storedRecord } from "../rows/columns";
import type { Sql } from "../sql";
import { keyValueQueries } from "./keyValue";

const PREFIX = "chat.sentCommand.";

/**
 * Two commands of one conversation with the same time share a key. Conversation c1 at 1700 gives
 * chat.sentCommand.c1:1700.
 */
const keyOf = (conversationId: string, sentAt: number) => `${PREFIX}${conversationId}:${sentAt}`;

/** The user's edits, deletions and reactions leave no row of their own by whose time they could be found. */
export function sentCommandQueries(sql: Sql) {
  return {
    noteSentCommand: (conversationId: string, command: SentCommand) =>
      keyValueQueries(sql).setKv(keyOf(conversationId, command.sentAt), JSON.stringify(command)),

    async getSentCommands(conversationId: string, times: readonly number[]) {
      const keys = times.map((sentAt) => keyOf(conversationId, sentAt));
      // Times without a command yield no row, so results cannot be matched to times by position.
      const stored = await sql.all(
        (row) => storedRecord<SentCommand>(row.value),
        "SELECT value FROM kv WHERE key IN (SELECT value FROM json_each(?))",
        [JSON.stringify(keys)],
      );
      return stored.filter((command) => command !== undefined);
    },

    pruneSentCommands: (before: number) =>
      sql.run("DELETE FROM kv WHERE key LIKE ? AND value ->> 'sentAt' < ?", [`${PREFIX}%`, before]),
  };
}
