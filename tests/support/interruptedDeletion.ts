import { getDbKey } from "../../src/chatdata/db/dbKey";
import { chatDbHandle, closeDb } from "../../src/chatdata/db/handle";
import { ROWS_PER_SLICE } from "../../src/chatdata/db/queries/deletedRows";
import { createChatWriter } from "../../src/chatdata/writer/chatWriter";
import { wait } from "../../src/platform/clock";
import { openDatabase } from "../../src/platform/database";
import { testPlatform } from "../../src/platform/testing";
import { clearActiveAccount, dbNameFor, setActiveAccount } from "../../src/session/account/accountScope";

const LONG_HISTORY = 10 * ROWS_PER_SLICE;

const arriving = (conversationId: string, msgId: string) => ({
  conversationId,
  conversationType: "direct" as const,
  senderId: "peer",
  msgId,
  serverId: `${conversationId}-${msgId}`,
  sentAt: 1,
  body: "слово",
});

/** Deletes a long chat, receives a message for it, and completes while the old rows are being erased. */
async function beginErasing() {
  await setActiveAccount("anna");
  const writer = createChatWriter({ db: chatDbHandle });
  await writer.appendIncoming([
    arriving("other", "untouched"),
    ...Array.from({ length: LONG_HISTORY }, (_, index) => arriving("long", `${index}`)),
  ]);
  await writer.removeConversation("long");
  await writer.appendIncoming([arriving("long", "meanwhile")]);
  await wait(100);
}

export async function killWhileErasing() {
  await beginErasing();
  testPlatform.kill();
}

/** The history stays on the device, and is closed until the account signs in again. */
export async function signOutWhileErasing() {
  await beginErasing();
  await clearActiveAccount();
  await closeDb();
}

/** What the user can see, and whether the deletion still has rows to erase. */
export async function tracesOfDeletion() {
  await setActiveAccount("anna");
  const db = await chatDbHandle();
  return {
    isErasing: await isErasing("long"),
    window: (await db.getRecentMessages("long", 99)).map(({ msgId }) => msgId),
    found: (await db.searchMessages({ match: "слово", limit: 99 })).map(({ msgId }) => msgId),
    unread: (await db.getConversation("long"))?.unreadCount,
  };
}

export async function isErasing(conversationId: string): Promise<boolean> {
  return (await (await chatDbHandle()).getKv(`chat.deletedUpTo.messages:${conversationId}`)) !== null;
}

/** Counts the rows in the file itself, after SQLite has checked the search index, and tells whether this still merges. */
export async function rowsInFile() {
  await closeDb();
  const file = await openDatabase({ name: dbNameFor("anna"), key: await getDbKey("anna") });
  await file.execute("INSERT INTO messages_fts (messages_fts) VALUES ('integrity-check')");
  const { rows } = await file.execute(
    `SELECT (SELECT count(*) FROM messages) AS messages,
            (SELECT count(*) FROM messages_fts WHERE messages_fts MATCH 'слово') AS indexed,
            (SELECT v > 0 FROM messages_fts_config WHERE k = 'automerge') AS mergesItself`,
  );
  await file.close();
  return rows[0];
}
