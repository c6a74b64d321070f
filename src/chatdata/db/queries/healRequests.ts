import type { HealRequest } from "../../model/bookkeeping";
import { number, optionalNumber, optionalText, text } from "../rows/columns";
import type { Sql, SqlRow } from "../sql";

/** A report says that a message could not be decrypted. */
export interface HealReport
  extends Pick<HealRequest, "id" | "kind" | "conversationId" | "ownerId">,
    Partial<Pick<HealRequest, "senderKey" | "sessionId" | "fromIndex">> {
  /** The first request for the message is sent at this time. */
  firstAt: number;
  now: number;
}

const WAITING = "state = 'waiting'";

export type HealOutcome = "created" | "widened" | "unchanged";

export function healRequestQueries(sql: Sql) {
  return {
    /** A repeated report never makes a request later, and revives one that was given up. */
    upsertHealRequest: (report: HealReport) =>
      sql.atomically(async (tx): Promise<HealOutcome> => {
        const stored = await getHealRequest(tx, report.id);
        if (!stored) {
          await createRequest(tx, report);
          return "created";
        }
        const fromIndex = lowerIndex(stored.fromIndex, report.fromIndex ?? null);
        if (report.kind !== "direct" && fromIndex === stored.fromIndex) return "unchanged";
        await tx.run(
          `UPDATE heal_requests SET from_index = ?, stage = 0, next_at = ?, created_at = ?, state = 'waiting'
           WHERE id = ?`,
          [
            fromIndex,
            Math.min(stored.nextAt, report.firstAt),
            stored.state === "given_up" ? report.now : stored.createdAt,
            report.id,
          ],
        );
        return "widened";
      }),

    getHealRequest: (id: string) => getHealRequest(sql, id),

    /** At most that many for each owner: the longest due, and of those the ones that have been postponed the most. */
    getDueHealRequests: (time: number, perOwner: number) =>
      sql.all(
        rowToHeal,
        `SELECT * FROM (
           SELECT *, row_number() OVER (PARTITION BY owner_id ORDER BY next_at, created_at DESC) AS place
           FROM heal_requests
           WHERE ${WAITING} AND next_at <= ?
         ) WHERE place <= ? ORDER BY next_at`,
        [time, perOwner],
      ),

    /** Puts off those that were due by then. They grow no older by it, or one could be given up before it was made. */
    postponeHealRequests: (dueBy: number, until: number) =>
      sql.run(
        `UPDATE heal_requests SET created_at = created_at + ? - next_at, next_at = ?
         WHERE ${WAITING} AND next_at <= ?`,
        [until, until, dueBy],
      ),

    nextHealAt: () => sql.number(`SELECT min(next_at) FROM heal_requests WHERE ${WAITING}`),

    updateHealSchedule: (id: string, stage: number, round: number, nextAt: number) =>
      sql.run("UPDATE heal_requests SET stage = ?, round = ?, next_at = ? WHERE id = ?", [
        stage,
        round,
        nextAt,
        id,
      ]),

    resetHealRequest: (id: string, time: number) =>
      sql.run(
        "UPDATE heal_requests SET stage = 0, round = 0, next_at = ?, created_at = ?, state = 'waiting' WHERE id = ?",
        [time, time, id],
      ),

    /** Makes the owner's waiting requests due, from their first stage. Completes with how many changed. */
    nudgeHealRequests: (conversationId: string, ownerId: string, time: number) =>
      sql.change(
        `UPDATE heal_requests SET next_at = min(next_at, ?), stage = 0
         WHERE conversation_id = ? AND owner_id = ? AND ${WAITING} AND (next_at > ? OR stage > 0)`,
        [time, conversationId, ownerId, time],
      ),

    markHealGivenUp: (id: string) =>
      sql.run("UPDATE heal_requests SET state = 'given_up' WHERE id = ?", [id]),

    /** For those whose messages are not kept any more. */
    pruneHealRequests: (before: number) =>
      sql.run("DELETE FROM heal_requests WHERE state = 'given_up' AND next_at < ?", [before]),

    deleteHealRequest: (id: string) => sql.run("DELETE FROM heal_requests WHERE id = ?", [id]),
  };
}

function getHealRequest(sql: Sql, id: string): Promise<HealRequest | null> {
  return sql.first(rowToHeal, "SELECT * FROM heal_requests WHERE id = ?", [id]);
}

function createRequest(sql: Sql, report: HealReport): Promise<void> {
  const { id, kind, conversationId, ownerId, senderKey, sessionId, fromIndex, firstAt, now } = report;
  return sql.run(
    `INSERT INTO heal_requests (id, kind, conversation_id, owner_id, sender_key, session_id, from_index, next_at, created_at)
     VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?)`,
    [id, kind, conversationId, ownerId, senderKey, sessionId, fromIndex, firstAt, now],
  );
}

function lowerIndex(a: number | null, b: number | null): number | null {
  return a === null || b === null ? (a ?? b) : Math.min(a, b);
}

function rowToHeal(row: SqlRow): HealRequest {
  return {
    id: text(row.id),
    kind: row.kind === "direct" ? "direct" : "group",
    conversationId: text(row.conversation_id),
    ownerId: text(row.owner_id),
    senderKey: optionalText(row.sender_key) ?? null,
    sessionId: optionalText(row.session_id) ?? null,
    fromIndex: optionalNumber(row.from_index) ?? null,
    stage: number(row.stage),
    round: number(row.round),
    nextAt: number(row.next_at),
    createdAt: number(row.created_at),
    state: row.state === "given_up" ? "given_up" : "waiting",
  };
}
