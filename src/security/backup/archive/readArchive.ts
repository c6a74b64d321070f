import type { SqlRow } from "../../../chatdata/db/sql";
import type { UndecryptableRow } from "../../../chatdata/model/bookkeeping";
import type { HeldChange } from "../../../chatdata/writer/inputs";
import { isFilledString, isFiniteNumber, isString } from "../../../content/envelope/members";
import { quietly } from "../../../foundation/async/quietly";
import { isRecord, type JsonRecord } from "../../../foundation/json";
import {
  ARCHIVE_BATCH_ROWS,
  ARCHIVE_FORMAT_VERSION,
  ARCHIVE_TABLES,
  type ArchiveCounts,
  ArchiveFormatError,
  type ArchiveTable,
  HELD_CHANGE,
  noRows,
  UNOPENED,
} from "./format";
import { sanitizeMessageRow, sanitizeRow } from "./sanitizeRows";

type Lines = AsyncIterable<string>;

interface ArchiveRow {
  table: ArchiveTable;
  row: JsonRecord;
}

type ArchiveRecord = Partial<ArchiveRow> & { change?: HeldChange; unopened?: UndecryptableRow };

export async function* splitLines(chunks: AsyncIterable<string>): AsyncGenerator<string> {
  let tail = "";
  for await (const chunk of chunks) {
    const lines = (tail + chunk).split("\n");
    tail = lines.pop() ?? "";
    yield* lines;
  }
  if (tail) yield tail;
}

/** Takes in what an archive holds. */
interface ArchiveReceiver {
  importRows(table: ArchiveTable, rows: readonly SqlRow[]): Promise<void>;
  takeChange(change: HeldChange): void;
  takeUnopened(envelope: UndecryptableRow): void;
}

export interface ArchiveSummary {
  counts: ArchiveCounts;
  /** By the clock of the device that made the archive. */
  createdAt: number;
}

/** Writes nothing. Its counts include the unsent messages, as the end record's do. */
export async function verifyArchive(lines: Lines, userId: string): Promise<ArchiveSummary> {
  const counts = noRows();
  const records = parseArchive(lines, userId);
  let next = await records.next();
  for (; !next.done; next = await records.next()) if (next.value.table) counts[next.value.table] += 1;
  return { counts, createdAt: next.value };
}

/**
 * Gives the counts of the rows that were handed to the database. A cut archive is found out only at its end,
 * when batches have been written already, so callers run `verifyArchive` first.
 */
export async function readArchive(
  lines: Lines,
  receiver: ArchiveReceiver,
  userId: string,
  onProgress?: (records: number) => void,
): Promise<ArchiveCounts> {
  const batches: Record<ArchiveTable, SqlRow[]> = { conversations: [], messages: [], reactions: [] };
  const counts = noRows();
  let records = 0;
  let writing: Promise<void> = Promise.resolve();

  // The database writes one batch while the next is being read, so that it never waits for the parser.
  async function flush(table: ArchiveTable): Promise<void> {
    if (batches[table].length === 0) return;
    await writing;
    writing = receiver.importRows(table, batches[table].splice(0));
    // A failure is thrown where `writing` is awaited next; until then it must not count as unhandled.
    void quietly(writing);
  }

  try {
    for await (const { table, row, change, unopened } of parseArchive(lines, userId)) {
      if (change) receiver.takeChange(change);
      if (unopened) receiver.takeUnopened(unopened);
      if (!table || !row) continue;
      const clean = table === "messages" ? sanitizeMessageRow(row) : sanitizeRow(table, row);
      if (clean) {
        if (table === "messages") await flush("conversations");
        batches[table].push(clean);
        counts[table] += 1;
        if (batches[table].length >= ARCHIVE_BATCH_ROWS) await flush(table);
      }
      records += 1;
      if (records % ARCHIVE_BATCH_ROWS === 0) onProgress?.(records);
    }
    for (const table of ARCHIVE_TABLES) await flush(table);
  } finally {
    await writing;
  }

  onProgress?.(records);
  return counts;
}

/** Yields what this build knows, and skips every other record. Returns when the archive was made. */
async function* parseArchive(lines: Lines, userId: string): AsyncGenerator<ArchiveRecord, number> {
  const seen = noRows();
  let createdAt: number | undefined;
  let end: JsonRecord | undefined;

  for await (const line of lines) {
    const text = line.trim();
    if (!text) continue;
    if (end) throw new ArchiveFormatError("данные после конца архива");
    const parsed: unknown = JSON.parse(text);
    const record = isRecord(parsed) ? parsed : {};
    const table = ARCHIVE_TABLES.find((name) => name === record.t);

    if (createdAt === undefined) {
      checkHeader(record, userId);
      createdAt = Number(record.createdAt) || 0;
    } else if (record.t === "end") {
      end = record;
    } else if (table && isRecord(record.row)) {
      seen[table] += 1;
      yield { table, row: record.row };
    } else if (record.t === HELD_CHANGE) {
      yield { change: heldChangeOf(record.change) };
    } else if (record.t === UNOPENED) {
      yield { unopened: unopenedOf(record.envelope) };
    }
  }

  if (createdAt === undefined) throw new ArchiveFormatError("пустой архив");
  checkEnd(end, seen);
  return createdAt;
}

function heldChangeOf(value: unknown): HeldChange | undefined {
  const change = isRecord(value) ? (value.edit ?? value.deletion) : undefined;
  const isAddressed =
    isRecord(change) && [change.conversationId, change.senderId, change.targetMsgId].every(isFilledString);
  // The device that made the archive has checked the rest when the change came.
  return isAddressed ? (value as HeldChange) : undefined;
}

function unopenedOf(value: unknown): UndecryptableRow | undefined {
  if (!isRecord(value)) return undefined;
  const { serverId, conversationId, senderId, senderKey, sessionId, payload, sentAt } = value;
  const texts = [serverId, conversationId, senderId, senderKey, sessionId, payload];
  return texts.every(isString) && isFiniteNumber(sentAt) ? (value as unknown as UndecryptableRow) : undefined;
}

function checkHeader(header: JsonRecord, userId: string): void {
  if (header.t !== "header") throw new ArchiveFormatError("архив без заголовка");
  const version = Number(header.v ?? 0);
  if (version > ARCHIVE_FORMAT_VERSION)
    throw new ArchiveFormatError(`архив формата v${version} новее приложения`);
  if (header.userId !== userId) throw new ArchiveFormatError("архив другого аккаунта");
}

function checkEnd(end: JsonRecord | undefined, seen: ArchiveCounts): void {
  if (!end) throw new ArchiveFormatError("архив обрезан: нет записи о завершении");
  if (ARCHIVE_TABLES.some((table) => (end[table] ?? 0) !== seen[table])) {
    throw new ArchiveFormatError("архив неполный: число строк не совпало с записью о завершении");
  }
}
