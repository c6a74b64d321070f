import type { SqlRow, SqlValue } from "../../../chatdata/db/sql";
import type { JsonRecord } from "../../../foundation/json";
import type { ArchiveTable } from "./format";

/** No time in milliseconds is this large before the year 5000, so a larger one is in a finer unit. */
const MAX_TIME_MS = 1e14;

const UNSENT_STATUSES: readonly unknown[] = ["queued", "sending", "failed"];

const TIME_COLUMNS: Record<ArchiveTable, readonly string[]> = {
  conversations: ["last_message_at", "pinned_at"],
  messages: ["sent_at", "edited_at"],
  reactions: ["reacted_at"],
};

/** These columns describe files on the device that made the archive. */
const LOCAL_MEDIA_COLUMNS = ["media_path", "media_thumb_path", "pending_media_kind", "media_state"];

export function normalizeArchiveMs<Value>(value: Value): Value | number {
  if (typeof value !== "number" || !Number.isFinite(value)) return value;
  let ms: number = value;
  while (ms > MAX_TIME_MS) ms = Math.round(ms / 1000);
  return ms;
}

const isSqlValue = (value: unknown): value is SqlValue =>
  value === null || typeof value === "string" || typeof value === "number";

/** A member that no column could hold is dropped. The database drops the columns that it does not have. */
export function sanitizeRow(table: ArchiveTable, row: JsonRecord): SqlRow {
  const clean: SqlRow = {};
  for (const column of Object.keys(row)) {
    const value = row[column];
    if (column === "__rowid" || !isSqlValue(value)) continue;
    clean[column] = TIME_COLUMNS[table].includes(column) ? normalizeArchiveMs(value) : value;
  }
  return clean;
}

/**
 * An unsent message comes along as failed: it may have arrived all the same, and else its author can send it from here.
 * Gives null for one whose file has not been uploaded, and is left on the other device. The importing database gives the
 * messages keys of its own.
 */
export function sanitizeMessageRow({ id: _localKey, ...row }: JsonRecord): SqlRow | null {
  const clean = sanitizeRow("messages", row);
  if (UNSENT_STATUSES.includes(row.status)) {
    if (row.kind === "media" && !row.media_meta) return null;
    clean.status = "failed";
  }
  for (const column of LOCAL_MEDIA_COLUMNS) if (column in clean) clean[column] = null;
  return clean;
}
