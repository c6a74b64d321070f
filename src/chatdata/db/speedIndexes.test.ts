/*
 * Checks that each listed query is planned over the index meant for it. A database is created over
 * a connection that turns every statement into EXPLAIN QUERY PLAN and collects the steps of the
 * plan, one of which must name the index.
 */
import { expect, it } from "vitest";
import { openTestDb } from "../../../tests/support/chatDatabase";
import { type ChatDb, createChatDb } from "./chatDb";

// Rewording a condition is enough to lose a partial index, and nothing but a long history would show it.
it.each<[string, (db: ChatDb) => Promise<unknown>]>([
  ["msg_unsent", (db) => db.getQueuedMessages()],
  ["msg_unsent", (db) => db.staleSendingTextMessageIds("me")],
  ["msg_unsent", (db) => db.sendingMediaWithoutRow()],
  ["msg_unsent", (db) => db.hasMessagesAfter("chat", 1)],
  ["msg_files", (db) => db.keepMessagesAfter("chat", 1)],
  ["msg_unparsed", (db) => db.getUnparsedMessages()],
  ["msg_media", (db) => db.markMediaDeletedByBlobIds(["blob"])],
  ["msg_shared_media", (db) => db.countMediaMessages("chat", ["photo"])],
  ["msg_shared_media", (db) => db.getMediaMessages("chat", ["photo"], undefined, 1)],
  ["msg_shared_links", (db) => db.getLinkCandidateTexts("chat")],
  ["msg_shared_links", (db) => db.getLinkCandidates("chat", undefined, 1)],
  ["megolm_index_time", (db) => db.pruneMegolmIndexes()],
])("%s serves %s", async (index, ask) => {
  const { connection } = await openTestDb();
  const steps: unknown[] = [];
  // There is no `transaction` here, so `atomically` in `createSql` runs its work directly on this
  // object and those statements are explained too.
  const explaining = createChatDb({
    async execute(sql, params) {
      const { rows } = await connection.execute(`EXPLAIN QUERY PLAN ${sql}`, params);
      steps.push(...rows.map((row) => row.detail));
      // The method gets an empty answer, so it must reach the query in question without any rows.
      return { rows: [], rowsAffected: 0 };
    },
  });

  await ask(explaining);

  // This also matches a plan that says "USING COVERING INDEX".
  expect(steps.join("\n")).toContain(`INDEX ${index}`);
});
