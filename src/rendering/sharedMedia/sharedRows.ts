/*
 * Flattens entries into the rows of one scrolling list, month headers included, and works out
 * where each row of a grid starts. The entries must come sorted by time, as the loading code
 * returns them.
 */
import { monthKey } from "./months";
import type { SharedMediaEntry } from "./sharedMediaLoading";

export type SharedRow =
  | { type: "header"; key: string; month: number }
  | { type: "tiles"; key: string; entries: [SharedMediaEntry, ...SharedMediaEntry[]] }
  | { type: "item"; key: string; entry: SharedMediaEntry };

/** The heights of a header row and of a row of tiles. */
export interface GridMetrics {
  header: number;
  tile: number;
}

export const MONTH_HEADER_HEIGHT = 36;

export function entryKey({ message }: SharedMediaEntry): string {
  return String(message.dbId ?? message.msgId);
}

/** A header for each month, and under it rows of tiles or, with one column, a row for each entry. */
export function buildSharedRows(entries: readonly SharedMediaEntry[], columns: number): SharedRow[] {
  const rows: SharedRow[] = [];
  let openMonth: number | undefined;
  for (const entry of entries) {
    const month = monthKey(entry.message.sentAt);
    // Compared with the entry before it only. Entries out of order would open a month twice and
    // give two headers the same key.
    if (month !== openMonth) rows.push({ type: "header", key: `h:${month}`, month });
    openMonth = month;

    // Read after the header is pushed, so a new month always begins a new row of tiles. With three
    // columns, four entries of one month give a row of three and a row of one.
    const last = rows.at(-1);
    if (columns === 1) rows.push({ type: "item", key: `i:${entryKey(entry)}`, entry });
    else if (last?.type === "tiles" && last.entries.length < columns) last.entries.push(entry);
    else rows.push({ type: "tiles", key: `t:${entryKey(entry)}`, entries: [entry] });
  }
  return rows;
}

export function rowMonth(row: SharedRow): number {
  if (row.type === "header") return row.month;
  return monthKey((row.type === "tiles" ? row.entries[0] : row.entry).message.sentAt);
}

/**
 * Gives -1 while no entry of the month is loaded.
 */
export function headerIndexOf(rows: readonly SharedRow[], month: number): number {
  return rows.findIndex((row) => row.type === "header" && row.month === month);
}

/**
 * A header of 36 and two rows of 120 give the offsets 0, 36 and 156, and the next header starts at
 * 276.
 */
export function gridRowOffsets(rows: readonly SharedRow[], metrics: GridMetrics) {
  const lengths = rows.map(({ type }) => (type === "header" ? metrics.header : metrics.tile));
  const offsets: number[] = [];
  let top = 0;
  for (const length of lengths) {
    offsets.push(top);
    top += length;
  }
  return { offsets, lengths };
}
