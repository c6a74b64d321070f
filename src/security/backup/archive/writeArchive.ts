import type { ChatDb } from "../../../chatdata/db/chatDb";
import { nextTurn } from "../../../platform/clock";
import {
  ARCHIVE_BATCH_ROWS,
  ARCHIVE_FORMAT_VERSION,
  ARCHIVE_TABLES,
  type ArchiveCounts,
  HELD_CHANGE,
  noRows,
  totalRows,
  UNOPENED,
} from "./format";

const line = (record: object) => `${JSON.stringify(record)}\n`;

/** Copies the rows as they are, a page at a time; it is the reader that cleans them. */
export async function writeArchive(
  db: Pick<ChatDb, "exportPage" | "listHeldChanges" | "getAllUndecryptable">,
  write: (text: string) => Promise<void>,
  { userId, createdAt }: { userId: string; createdAt: number },
  onProgress?: (rows: number) => void,
): Promise<ArchiveCounts> {
  const counts = noRows();
  let unwritten = line({ t: "header", v: ARCHIVE_FORMAT_VERSION, userId, createdAt });
  for (const table of ARCHIVE_TABLES) {
    let page = await db.exportPage(table, 0, ARCHIVE_BATCH_ROWS);
    for (let last = page.at(-1); last; last = page.at(-1)) {
      const rows = page;
      // The next page is read and the previous one is written while this one is turned into text. The text is
      // made a turn later, so that both requests have reached their workers.
      [page, unwritten] = await Promise.all([
        db.exportPage(table, last.__rowid, ARCHIVE_BATCH_ROWS),
        nextTurn().then(() => rows.map((row) => line({ t: table, row })).join("")),
        write(unwritten),
      ]);
      counts[table] += rows.length;
      onProgress?.(totalRows(counts));
    }
  }
  const waiting = [
    ...(await db.listHeldChanges()).map((change) => line({ t: HELD_CHANGE, change })),
    ...(await db.getAllUndecryptable()).map((envelope) => line({ t: UNOPENED, envelope })),
  ];
  await write(unwritten + waiting.join("") + line({ t: "end", ...counts }));
  return counts;
}
