import { deleteDatabase, openDatabase, type SqlConnection } from "../../platform/database";
import { dbNameFor, requireAccountScope } from "../../session/account/accountScope";
import { type ChatDb, createChatDb } from "./chatDb";
import { getDbKey, readDbKey, removeDbKey } from "./dbKey";
import { type Eraser, startEraser } from "./eraser";
import { migrateChatSchema } from "./schema";
import { installMessageSearch } from "./search/searchIndex";
import { installSpeedIndexes } from "./speedIndexes";

interface OpenDb {
  connection: SqlConnection;
  db: ChatDb;
  eraser: Eraser;
  hasSearch: boolean;
}

let pendingOpen: Promise<OpenDb> | undefined;
let searchReady = false;

/** The active account's database. The first call opens it; a failure is not remembered. */
export async function chatDbHandle(): Promise<ChatDb> {
  return (await getDb()).db;
}

/**
 * This handle can be passed around before anybody is signed in: only a call opens the active account's
 * database.
 */
export const chatDbLazy: ChatDb = forwardTo(chatDbHandle);

export function isMessageSearchReady(): boolean {
  return searchReady;
}

/** Never fails. An open that is under way is finished first; the next operation opens anew. */
export async function closeDb(): Promise<void> {
  const closing = pendingOpen;
  pendingOpen = undefined;
  searchReady = false;
  try {
    const open = await closing;
    open?.eraser.stop();
    await open?.connection.close();
  } catch (error) {
    console.warn("[chat] закрытие базы не удалось:", error);
  }
}

/** The key goes even when the file could not be deleted: without it the file is unreadable. */
export async function deleteDbFor(accountId: string): Promise<void> {
  if (!(await readDbKey(accountId))) return;
  await closeDb();
  try {
    await deleteDatabase(dbNameFor(accountId));
  } catch (error) {
    console.warn("[chat] удаление файла базы не удалось:", error);
  }
  await removeDbKey(accountId);
}

function getDb(): Promise<OpenDb> {
  if (pendingOpen) return pendingOpen;
  // An open that was closed meanwhile must not touch the state of the one that followed it.
  const opening: Promise<OpenDb> = openActiveAccount().then(
    (opened) => {
      if (pendingOpen === opening) searchReady = opened.hasSearch;
      return opened;
    },
    (error: unknown) => {
      if (pendingOpen === opening) pendingOpen = undefined;
      throw error;
    },
  );
  pendingOpen = opening;
  return opening;
}

async function openActiveAccount(): Promise<OpenDb> {
  const accountId = await requireAccountScope();
  const connection = await openDatabase({ name: dbNameFor(accountId), key: await getDbKey(accountId) });
  try {
    await connection.execute("PRAGMA journal_mode = WAL");
    // An ACK follows the commit and makes the server drop its copy, so the commit must outlast a power cut.
    await connection.execute("PRAGMA synchronous = FULL");
    // One transaction for the whole migration saves a new file forty commits.
    await connection.transaction(migrateChatSchema);
    await installSpeedIndexes(connection);
    const hasSearch = await installMessageSearch(connection);
    const eraser = await startEraser(connection, hasSearch);
    const db = createChatDb(eraser.connection, {
      isSearchReady: isMessageSearchReady,
      onRowsMarked: eraser.wake,
    });
    return { connection, db, eraser, hasSearch };
  } catch (error) {
    // A file has one connection at a time: left open, this one would make every later attempt wait for ever.
    await connection.close();
    throw error;
  }
}

function forwardTo(handle: () => Promise<ChatDb>): ChatDb {
  const unconnected = createChatDb({ execute: () => Promise.reject(new Error("Not connected.")) });
  const operations = Object.keys(unconnected).map((name) => [
    name,
    async (...args: unknown[]) => Reflect.apply(Reflect.get(await handle(), name), undefined, args),
  ]);
  return Object.fromEntries(operations);
}
