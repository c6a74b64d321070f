/*
 * Translates between rows of the outgoing media queue and their model objects. Reading fills every
 * field, with null for an absent optional value and a stand-by pick for a damaged one. Writing
 * takes any subset of the fields, so the same function serves a whole new row and a small change
 * of progress.
 */
import type { MediaKind } from "../../../content/envelope/payloads";
import type { MediaPick, OutgoingMediaRow, OutgoingStage, PreparedMedia } from "../../model/outgoingMedia";
import { presentKeys } from "../../model/patch";
import type { SqlRow, SqlValue } from "../sql";
import { jsonColumn, number, optionalNumber, optionalText, storedRecord, text } from "./columns";

const COLUMNS: Record<keyof OutgoingMediaRow, string> = {
  msgId: "msg_id",
  conversationId: "conversation_id",
  groupId: "group_id",
  position: "position",
  enqueuedAt: "enqueued_at",
  mediaKind: "media_kind",
  srcPath: "src_path",
  pick: "pick",
  prepared: "prepared",
  stage: "stage",
  resumeStage: "resume_stage",
  paused: "paused",
  randomId: "random_id",
  thumbRandomId: "thumb_random_id",
  attempts: "attempts",
  nextAttemptAt: "next_attempt_at",
  lastProgressAt: "last_progress_at",
  lastError: "last_error",
};

/**
 * `Object.keys` is typed as plain strings, hence the cast. It holds because the `Record` type
 * above admits exactly the fields of the row.
 */
const FIELDS = Object.keys(COLUMNS) as (keyof OutgoingMediaRow)[];

/** Stands for a damaged pick, so that one row does not keep the whole queue from being listed. */
const UNKNOWN_PICK: MediaPick = { mime: "application/octet-stream" };

export function rowToOutgoing(row: SqlRow): OutgoingMediaRow {
  // The model uses null, not undefined, for an absent value, hence the `?? null`. A damaged
  // `prepared` also becomes null, and a number column that holds no number becomes 0 where the
  // field is required.
  return {
    msgId: text(row.msg_id),
    conversationId: text(row.conversation_id),
    groupId: optionalText(row.group_id) ?? null,
    position: number(row.position),
    enqueuedAt: number(row.enqueued_at),
    mediaKind: text(row.media_kind) as MediaKind,
    srcPath: text(row.src_path),
    pick: storedRecord<MediaPick>(row.pick) ?? UNKNOWN_PICK,
    prepared: storedRecord<PreparedMedia>(row.prepared) ?? null,
    stage: text(row.stage) as OutgoingStage,
    resumeStage: (optionalText(row.resume_stage) ?? null) as OutgoingStage | null,
    paused: row.paused === 1,
    randomId: text(row.random_id),
    thumbRandomId: optionalText(row.thumb_random_id) ?? null,
    attempts: number(row.attempts),
    nextAttemptAt: optionalNumber(row.next_attempt_at) ?? null,
    lastProgressAt: number(row.last_progress_at),
    lastError: optionalText(row.last_error) ?? null,
  };
}

/** The column values, by column name, of the fields that are given. */
export function outgoingColumns(fields: Partial<OutgoingMediaRow>): Record<string, SqlValue> {
  // Fields that are not given produce no column. `{ stage, paused: false }` gives just `stage` and
  // `paused`, the latter as 0.
  return Object.fromEntries(
    presentKeys(fields, FIELDS).map((key) => [COLUMNS[key], outgoingValue(fields[key])]),
  );
}

function outgoingValue(value: OutgoingMediaRow[keyof OutgoingMediaRow] | undefined): SqlValue {
  // False is 0 here, not NULL as for a conversation's flags, because the `paused` column is NOT
  // NULL.
  if (typeof value === "boolean") return value ? 1 : 0;
  // What is left is either an object, stored as JSON, or null, for which `jsonColumn` returns
  // null.
  return typeof value === "string" || typeof value === "number" ? value : jsonColumn(value);
}
