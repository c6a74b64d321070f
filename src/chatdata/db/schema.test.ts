/*
 * Tests the schema migration against real database files. The shape of a file, meaning its
 * columns, named objects and version, is collected by one helper, and the shape of a newly created
 * file is the yardstick. Files that start old or half migrated must end up equal to it, while a
 * file of a higher version must stay untouched.
 */
import { describe, expect, it } from "vitest";
import { openEmptyFile } from "../../../tests/support/chatDatabase";
import type { SqlRunner } from "../../platform/database";
import { createChatDb } from "./chatDb";
import { CHAT_TABLES, migrateChatSchema } from "./schema";
import { columnNames, createSql } from "./sql";

async function shapeOf(connection: SqlRunner) {
  const sql = createSql(connection);
  // Columns are sorted because `ALTER TABLE` appends them at the end, so an upgraded table can
  // hold the same columns in another order than a new one.
  const columns = await Promise.all(CHAT_TABLES.map(async (table) => (await columnNames(sql, table)).sort()));
  // SQLite lists the indexes it creates by itself for primary keys with a NULL `sql`; the
  // condition leaves them out.
  const names = await sql.all(
    (row) => row.name,
    "SELECT name FROM sqlite_schema WHERE sql IS NOT NULL ORDER BY name",
  );
  return { columns, names, version: await sql.number("PRAGMA user_version") };
}

async function freshShape() {
  const connection = await openEmptyFile();
  await migrateChatSchema(connection);
  return shapeOf(connection);
}

describe("migrating the chat database", () => {
  it("gives a new file its tables, its indexes and its version", async () => {
    const indexes = ["msg_address", "msg_conv_time", "msg_msg_id", "msg_server_id", "undecryptable_session"];
    // The names are sorted to match the query's `ORDER BY`. An added table, index or version has
    // to be entered here or in `CHAT_TABLES`.
    expect(await freshShape()).toMatchObject({ names: [...CHAT_TABLES, ...indexes].sort(), version: 28 });
  });

  it("brings the oldest file to the same shape and keeps its rows", async () => {
    const connection = await openEmptyFile();
    await connection.execute(
      `CREATE TABLE conversations (id TEXT PRIMARY KEY, type TEXT NOT NULL, peer_user_id TEXT, title TEXT,
       last_message_at INTEGER NOT NULL, last_message_preview TEXT NOT NULL, unread_count INTEGER NOT NULL)`,
    );
    await connection.execute(
      `CREATE TABLE messages (id INTEGER PRIMARY KEY, msg_id, server_id, conversation_id, sender_id, kind, body,
       sent_at, edited_at, deleted, status, media_path)`,
    );
    // The values follow the column order of the table just created. The id of 7 would not be the
    // first one assigned, so finding it again shows that the row was kept and not inserted anew.
    await connection.execute(
      "INSERT INTO messages VALUES (7, 'old', NULL, 'chat', 'peer', 'text', 'hello', 5, NULL, 0, 'received', NULL)",
    );

    await migrateChatSchema(connection);

    expect(await shapeOf(connection)).toEqual(await freshShape());
    expect(await createChatDb(connection).getMessageByMsgId("old")).toMatchObject({ dbId: 7, body: "hello" });
  });

  it("finishes a run that broke off half-way", async () => {
    const connection = await openEmptyFile();
    // The tables created first do not mention "franking", so the run fails only at the later
    // message columns, when the tables and the added conversation columns already exist.
    const breaking: SqlRunner = {
      execute: (sql) =>
        sql.includes("franking") ? Promise.reject(new Error("full")) : connection.execute(sql),
    };
    await expect(migrateChatSchema(breaking)).rejects.toThrow("full");

    // The second run uses the working connection on the same file and must cope with everything
    // the first one left there.
    await migrateChatSchema(connection);

    expect(await shapeOf(connection)).toEqual(await freshShape());
  });

  it("leaves the file of a newer build as it is", async () => {
    const connection = await openEmptyFile();
    await connection.execute("PRAGMA user_version = 29");
    await migrateChatSchema(connection);
    // The empty list of names shows that the migration returned before creating anything.
    expect(await shapeOf(connection)).toMatchObject({ names: [], version: 29 });
  });
});
