/*
 * Writes a made-up streak into every conversation of the signed-in account's database, over a
 * connection of its own while the app's is closed. All updates share one transaction, then the
 * write-ahead log is folded into the database file.
 */
import { createChatDb } from "../../src/chatdata/db/chatDb";
import { getDbKey } from "../../src/chatdata/db/dbKey";
import { closeDb } from "../../src/chatdata/db/handle";
import { openDatabase } from "../../src/platform/database";
import { dbNameFor } from "../../src/session/account/accountScope";
import { myUserId } from "../../src/session/account/myUserId";
import { DRAWABLE_STYLES } from "../../src/wire/constants";
import { PERIOD_MS } from "../../src/wire/streakTime";

/** Gives every conversation a streak, of all styles and stages, alive, gray and broken. The next start shows them. */
export async function fillStreaks(): Promise<void> {
  const file = { name: dbNameFor(myUserId()), key: await getDbKey(myUserId()) };
  const [connection] = await Promise.all([openDatabase(file), closeDb()]);
  await connection.transaction(async (tx) => {
    const db = createChatDb(tx);
    for (const [index, { id }] of (await db.getConversations()).entries()) {
      const length = 3 + ((index * 37) % 400);
      // The half keeps now in the middle of a period, away from its edges. The third conversation
      // gets length 77, an anchor 80.5 periods back and lastPeriod 80 - 2 = 78.
      const anchorAt = new Date(Date.now() - (length + 3.5) * PERIOD_MS).toISOString();
      const style = DRAWABLE_STYLES[index % DRAWABLE_STYLES.length] ?? "ring";
      const streak = { style, length, best: length, anchorAt, lastPeriod: length + 3 - (index % 4) };
      await db.updateConversationInfo(id, { streak });
    }
  });
  await connection.execute("PRAGMA wal_checkpoint(TRUNCATE)");
  await connection.close();
}
