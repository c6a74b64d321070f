/*
 * Fills the messages table, backs it up and restores it, and times the bare database and
 * encryption work to compare with. The timed runs share one helper, which gives the total, the
 * length of each stage and the longest hold of the event loop. A restore needs a saved backup, and
 * the bare inserts leave the database empty, so a backup must be made before them. Bulk writes use
 * a connection of their own, which must be closed before the app can go on.
 */
import { useChatStore } from "../../src/chatdata/chatData";
import { getDbKey } from "../../src/chatdata/db/dbKey";
import { chatDbLazy, closeDb, deleteDbFor } from "../../src/chatdata/db/handle";
import { placeholders, type SqlRow } from "../../src/chatdata/db/sql";
import { encryptFile } from "../../src/engine/e2ee/crypto/nativeCrypto";
import { openDatabase } from "../../src/platform/database";
import { cacheDir, openTextWriter, unlink } from "../../src/platform/files";
import { ARCHIVE_BATCH_ROWS } from "../../src/security/backup/archive/format";
import { sanitizeMessageRow } from "../../src/security/backup/archive/sanitizeRows";
import { fetchBackupState } from "../../src/security/backup/backupApi";
import { createBackup } from "../../src/security/backup/createBackup";
import { savedBackupOf } from "../../src/security/backup/policy";
import type { OnBackupProgress } from "../../src/security/backup/progress";
import { restoreBackup } from "../../src/security/backup/restoreBackup";
import { dbNameFor } from "../../src/session/account/accountScope";
import { myUserId } from "../../src/session/account/myUserId";
import { currentStay } from "../../src/session/account/stay";
import { watchEventLoop } from "../messaging/eventLoop";

const MEGABYTE = 1024 * 1024;

/** This is true while a restore writes its rows. */
export const restoring = { isImporting: false };

/** A stage lasts from its first report to that of the next. */
async function timed(work: (onProgress: OnBackupProgress) => Promise<unknown>) {
  const stopWatching = watchEventLoop();
  const startedAt = performance.now();
  // The first stage begins with the work itself, so the time before any report is counted too.
  const starts = new Map([["preparing", startedAt]]);
  await work(({ stage }) => {
    restoring.isImporting = stage === "importing";
    // A stage may report many times, and only its first report marks its start.
    if (!starts.has(stage)) starts.set(stage, performance.now());
  });
  const endedAt = performance.now();
  // The map keeps the order of insertion, so each stage ends where the next starts. Starts at 0,
  // 200 and 900 with an end at 1000 give 200, 700 and 100.
  const stages = [...starts].map(([stage, at], index, all) => ({
    stage,
    ms: (all[index + 1]?.[1] ?? endedAt) - at,
  }));
  return { ms: endedAt - startedAt, stages, heldMs: stopWatching().longestMs };
}

/** The app waits for its database until this connection is closed. */
async function takeFile() {
  // An answered query shows that the app's database is ready before its file is taken over.
  await chatDbLazy.getConversations();
  const file = { name: dbNameFor(myUserId()), key: await getDbKey(myUserId()) };
  // The opening is requested before the closing, and neither waits for the other. The connection
  // is handed on when both are done.
  const [connection] = await Promise.all([openDatabase(file), closeDb()]);
  // SQLite then syncs at every commit, so the inserts pay the full price of durable writes.
  await connection.execute("PRAGMA synchronous = FULL");
  return connection;
}

/** Each message makes about a kilobyte of the archive. The ids are random, as real ones are. */
export async function addMessages(count: number): Promise<void> {
  const connection = await takeFile();
  // A negative size counts in KiB, here about 400 MB. Random ids touch index pages all over the
  // file, which would otherwise be read again and again.
  await connection.execute("PRAGMA cache_size = -400000");
  await connection.execute(
    `WITH RECURSIVE numbers(n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM numbers WHERE n < ?)
     INSERT INTO messages (msg_id, server_id, conversation_id, sender_id, kind, body, sent_at, status, franking)
     SELECT hex(randomblob(18)), hex(randomblob(18)), 'chat ' || (abs(random()) % 200), 'peer', 'text',
       'see you at the harbour at ' || (abs(random()) % 30000), 1700000000000 + n, 'received', hex(randomblob(200))
     FROM numbers`,
    [count],
  );
  await connection.execute("PRAGMA wal_checkpoint(TRUNCATE)");
  await connection.close();
  // Waits until the app has its database back, so the next step finds it working.
  await chatDbLazy.getConversations();
}

async function* messagePages() {
  // Each page starts behind the last row id of the one before, so no rows are skipped over by
  // counting. An empty page ends the loop.
  for (let page = await chatDbLazy.exportPage("messages", 0, ARCHIVE_BATCH_ROWS); page.length > 0; ) {
    yield page;
    page = await chatDbLazy.exportPage("messages", page.at(-1)?.__rowid ?? 0, ARCHIVE_BATCH_ROWS);
  }
}

async function savedBackup() {
  const backup = savedBackupOf(await fetchBackupState());
  if (!backup) throw new Error("There is no backup.");
  return backup;
}

export async function backUp() {
  const run = await timed((onProgress) => createBackup(currentStay(), onProgress));
  return { ...run, bytes: (await savedBackup()).versions[0]?.size ?? 0 };
}

/** Gives the time of what no backup can do without. */
export async function readAndEncrypt(bytes: number) {
  const path = `${cacheDir}/sample`;
  const file = await openTextWriter(path);
  // Writes whole megabytes, so the size is rounded up: 2.5 MB become 3. This happens before the
  // timing starts.
  for (let written = 0; written < bytes; written += MEGABYTE) await file.write("x".repeat(MEGABYTE));
  await file.close();
  const run = await timed(async (onProgress) => {
    onProgress({ stage: "collecting", rows: 0 });
    // The rows are read and dropped, as only the reading is to be timed.
    for await (const _ of messagePages());
    onProgress({ stage: "encrypting" });
    await unlink((await encryptFile(path)).path);
  });
  await unlink(path);
  return run;
}

async function emptyDatabase(): Promise<void> {
  await deleteDbFor(myUserId());
  // The store still holds the deleted chats until it is loaded anew.
  await useChatStore.getState().rehydrate();
}

/** Moves the messages into a new file, a prepared statement each, and gives the time of the inserts alone. */
export async function insertBare(): Promise<number> {
  // All rows are kept in memory, because the database they come from is deleted before they are
  // inserted.
  const batches: SqlRow[][] = [];
  for await (const page of messagePages())
    batches.push(page.map(sanitizeMessageRow).filter((row) => row !== null));
  await emptyDatabase();
  const connection = await takeFile();
  // The first row names the columns for all. Values are bound by position, so each row must have
  // the same keys in the same order.
  const columns = Object.keys(batches[0]?.[0] ?? {});
  const insert = `INSERT INTO messages (${columns}) VALUES (${placeholders(columns)})`;
  const { ms } = await timed(async () => {
    for (const batch of batches) {
      // One transaction for each page read, so the batch size is that of the export.
      await connection.transaction(async (tx) => {
        await Promise.all(batch.map((row) => tx.execute(insert, Object.values(row))));
      });
    }
  });
  await connection.close();
  await emptyDatabase();
  return ms;
}

export async function restore() {
  const backup = await savedBackup();
  return timed((onProgress) =>
    restoreBackup(currentStay(), backup, { kind: "cloud" }, undefined, onProgress),
  );
}

/**
 * Undefined as long as the store does not know the chat.
 */
export const previewOf = (chat: string) => useChatStore.getState().conversations[chat]?.lastMessagePreview;
