/*
 * Records time windows per sender and flags the messages that fall into them. Saving a window
 * marks nothing by itself, and pruning one leaves its messages marked, so the two steps are
 * separate calls.
 */
import type { SuspiciousWindow } from "../../model/bookkeeping";
import { number, text } from "../rows/columns";
import type { Sql, SqlRow } from "../sql";
import { KEPT } from "./clauses";

export function suspiciousWindowQueries(sql: Sql) {
  return {
    saveSuspiciousWindow: (senderId: string, from: number, to: number) =>
      sql.run("INSERT OR IGNORE INTO suspicious_windows (sender_id, from_at, to_at) VALUES (?, ?, ?)", [
        senderId,
        from,
        to,
      ]),

    // A window that ends exactly at the given time stays.
    pruneSuspiciousWindows: (endedBefore: number) =>
      sql.run("DELETE FROM suspicious_windows WHERE to_at < ?", [endedBefore]),

    getSuspiciousWindows: () => sql.all(rowToWindow, "SELECT * FROM suspicious_windows"),

    /** Marks the sender's messages in every conversation, and completes with how many were newly marked. */
    markSuspicious: (senderId: string, from: number, to: number) =>
      sql.change(
        `UPDATE messages SET suspicious = 1
         WHERE sender_id = ? AND sent_at BETWEEN ? AND ? AND suspicious = 0 AND ${KEPT}`,
        [senderId, from, to],
      ),

    // Sets the flag whatever the message's sender, time or earlier mark, and unlike markSuspicious
    // does not tell whether anything changed.
    markSuspiciousById: (dbId: number) => sql.run("UPDATE messages SET suspicious = 1 WHERE id = ?", [dbId]),
  };
}

function rowToWindow(row: SqlRow): SuspiciousWindow {
  return { senderId: text(row.sender_id), from: number(row.from_at), to: number(row.to_at) };
}
