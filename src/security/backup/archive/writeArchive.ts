import type { ChatDb } from "../../../chatdata/db/chatDb";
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
    let afterRowid = 0;
    for (;;) {
      const page = await db.exportPage(table, afterRowid, ARCHIVE_BATCH_ROWS);
      const last = page.at(-1);
      if (!last) break;
      await write(page.map((row) => line({ t: table, row })).join(""));
      counts[table] += page.length;
      afterRowid = last.__rowid;
      onProgress?.(totalRows(counts));
    }
  }
  await write(line({ t: "end", ...counts }));
  return counts;
}
