import type { ChatDb } from "../../../chatdata/db/chatDb";
import { nextTurn } from "../../../platform/clock";
import {
  ARCHIVE_BATCH_ROWS,
  ARCHIVE_FORMAT_VERSION,
  ARCHIVE_TABLES,
  type ArchiveCounts,
  noRows,
  totalRows,
} from "./format";

const line = (record: object) => `${JSON.stringify(record)}\n`;

/** Copies the rows as they are, a page at a time; it is the reader that cleans them. */
export async function writeArchive(
  db: Pick<ChatDb, "exportPage">,
  write: (text: string) => Promise<void>,
  { userId, createdAt }: { userId: string; createdAt: number },
  onProgress?: (rows: number) => void,
): Promise<ArchiveCounts> {
  const counts = noRows();
  await write(line({ t: "header", v: ARCHIVE_FORMAT_VERSION, userId, createdAt }));
  for (const table of ARCHIVE_TABLES) {
    let page = await db.exportPage(table, 0, ARCHIVE_BATCH_ROWS);
    for (let last = page.at(-1); last; last = page.at(-1)) {
      const rows = page;
      // The request for the next page gets a turn to leave, so that the database reads while this one is written.
      [page] = await Promise.all([
        db.exportPage(table, last.__rowid, ARCHIVE_BATCH_ROWS),
        nextTurn().then(() => write(rows.map((row) => line({ t: table, row })).join(""))),
      ]);
      counts[table] += rows.length;
      onProgress?.(totalRows(counts));
    }
  }
  await write(line({ t: "end", ...counts }));
  return counts;
}
