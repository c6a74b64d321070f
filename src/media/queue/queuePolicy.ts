import { draftPeerOf } from "../../chatdata/conversations/draftConversation";
import type { OutgoingMediaRow } from "../../chatdata/model/outgoingMedia";
import { isLongTransfer } from "../transfer/longTransfer";

/** A browser has six connections to a server. Beside three downloads, one stays free for all other calls. */
const UPLOAD_CONCURRENCY = 2;
/** A row that has made no progress for this long is given up. */
export const STALE_MS = 24 * 60 * 60 * 1000;
export const FAILED_RETENTION_MS = 30 * STALE_MS;

const BACKOFF_BASE_MS = 2000;
const BACKOFF_CAP_MS = 60_000;

export type QueueStep = "prepare" | "upload";

export interface QueueContext {
  /** The step in flight, by message id. */
  running: ReadonlyMap<string, QueueStep>;
  /** The keys of the groups whose commit is in flight. */
  committing: ReadonlySet<string>;
}

export type QueueAction =
  { kind: QueueStep; msgId: string } | { kind: "commit"; groupKey: string; msgIds: string[] };

export type QueuePhase =
  "failed" | "paused" | "preparing" | "uploading" | "sending" | "waiting" | "queued" | "uploaded";

type Row = OutgoingMediaRow;

/** A row outside an album is a group of its own. */
export function groupKeyOf({ groupId, msgId }: { groupId?: string | null; msgId: string }): string {
  return groupId ?? msgId;
}

export function backoffMs(attempts: number): number {
  return Math.min(BACKOFF_BASE_MS * 2 ** Math.max(0, attempts - 1), BACKOFF_CAP_MS);
}

export function phaseOf(row: Row, context: QueueContext, now: number, floodUntil: number): QueuePhase {
  if (row.stage === "failed") return "failed";
  if (row.paused) return "paused";
  const step = context.running.get(row.msgId);
  if (step) return step === "prepare" ? "preparing" : "uploading";
  if (row.stage === "uploaded" && context.committing.has(groupKeyOf(row))) return "sending";
  if (heldUntil(row, now, floodUntil) !== undefined) return "waiting";
  return row.stage === "uploaded" ? "uploaded" : "queued";
}

interface Work {
  kind: QueueStep;
  isLong: boolean;
}

/** A row that waits for its next attempt lets the steps of the rows behind it go first. */
export function planActions(
  rows: readonly Row[],
  context: QueueContext,
  now: number,
  floodUntil: number,
): QueueAction[] {
  const sorted = rows.toSorted(byQueueOrder);
  const isFree = (row: Row) => isIdle(row, context) && heldUntil(row, now, floodUntil) === undefined;
  const underway = rows.flatMap((row) => {
    const kind = context.running.get(row.msgId);
    return kind ? workOn(row, kind) : [];
  });

  const actions: QueueAction[] = [];
  for (const row of sorted.filter(isFree)) {
    if (row.stage === "uploaded") continue;
    const work = workOn(row, row.stage === "queued" ? "prepare" : "upload");
    if (!hasPlace(work, underway)) continue;
    underway.push(work);
    actions.push({ kind: work.kind, msgId: row.msgId });
  }
  const commit = context.committing.size === 0 && nextCommit(sorted, isFree);
  return commit ? [...actions, commit] : actions;
}

export function nextWakeAt(
  rows: readonly Row[],
  context: QueueContext,
  now: number,
  floodUntil: number,
): number | null {
  const times = rows
    .filter((row) => isIdle(row, context))
    .flatMap((row) => heldUntil(row, now, floodUntil) ?? []);
  return times.length > 0 ? Math.min(...times) : null;
}

/** Those of the row's group that can still be sent. */
export function othersInGroup(rows: readonly Row[], { groupId, msgId }: Row): Row[] {
  if (groupId === null) return [];
  return rows
    .filter((row) => row.groupId === groupId && row.msgId !== msgId && row.stage !== "failed")
    .toSorted((a, b) => a.position - b.position);
}

/** A row that need not wait gets another attempt first: it may only look old, because a wrong clock was put right. */
export function staleRowIds(
  rows: readonly Row[],
  context: QueueContext,
  now: number,
  floodUntil: number,
): string[] {
  const isHeld = (row: Row) => isIdle(row, context) && heldUntil(row, now, floodUntil) !== undefined;
  return rows.filter((row) => isHeld(row) && now - row.lastProgressAt > STALE_MS).map(idOf);
}

/** These rows are dropped at the start: their message is gone, or they failed long ago. */
export function sweepRowIds(rows: readonly Row[], existing: ReadonlySet<string>, now: number): string[] {
  const isForgotten = (row: Row) => row.stage === "failed" && now - row.lastProgressAt > FAILED_RETENTION_MS;
  return rows.filter((row) => !existing.has(row.msgId) || isForgotten(row)).map(idOf);
}

function workOn({ mediaKind, prepared }: Row, kind: QueueStep): Work {
  const isLong = kind === "prepare" ? mediaKind === "video" : isLongTransfer(prepared?.size);
  return { kind, isLong };
}

/** Long work always leaves a place to short work, so no voice message waits behind a video. */
function hasPlace({ kind, isLong }: Work, underway: readonly Work[]): boolean {
  const ofKind = underway.filter((work) => work.kind === kind);
  const alike = ofKind.filter((work) => work.isLong === isLong).length;
  if (kind === "prepare") return alike === 0;
  return ofKind.length < UPLOAD_CONCURRENCY && !(isLong && alike === UPLOAD_CONCURRENCY - 1);
}

// Groups of one line commit in the order in which they were sent, so an unfinished one holds back its line.
// A paused group holds back nothing, and a failed row drops out of its group.
function nextCommit(sorted: readonly Row[], isFree: (row: Row) => boolean): QueueAction | undefined {
  const groups = new Map<string, Row[]>(sorted.map((row) => [groupKeyOf(row), []]));
  for (const row of sorted) if (row.stage !== "failed") groups.get(groupKeyOf(row))?.push(row);

  const blocked = new Set<string>();
  for (const [groupKey, members] of groups) {
    const [first] = members;
    if (!first || members.some(({ paused }) => paused)) continue;
    if (!blocked.has(lineOf(first)) && members.every((row) => row.stage === "uploaded" && isFree(row))) {
      return {
        kind: "commit",
        groupKey,
        msgIds: members.toSorted((a, b) => a.position - b.position).map(idOf),
      };
    }
    blocked.add(lineOf(first));
  }
  return undefined;
}

/** Photos and videos of a chat keep their order. A voice message or a file need not wait for them. */
function lineOf({ conversationId, mediaKind }: Row): string {
  const isPicture = mediaKind === "photo" || mediaKind === "video";
  return `${isPicture ? "pictures" : mediaKind}:${conversationId}`;
}

/** The server's flood wait holds back uploads only. */
function heldUntil(row: Row, now: number, floodUntil: number): number | undefined {
  const { nextAttemptAt, lastError, stage } = row;
  // No pause of the queue's own is longer. If one seems to be, a wrong clock has been put back since.
  const longestMs = lastError === "FLOOD_WAIT" ? Infinity : BACKOFF_CAP_MS;
  if (nextAttemptAt !== null && nextAttemptAt > now && nextAttemptAt - now <= longestMs) return nextAttemptAt;
  return stage === "ready" && floodUntil > now ? floodUntil : undefined;
}

/** Files for a new contact lie still until their chat exists. */
function isIdle({ paused, stage, msgId, conversationId }: Row, { running }: QueueContext): boolean {
  return !paused && stage !== "failed" && !running.has(msgId) && !draftPeerOf(conversationId);
}

function byQueueOrder(a: Row, b: Row): number {
  return a.enqueuedAt - b.enqueuedAt || a.position - b.position || (a.msgId < b.msgId ? -1 : 1);
}

const idOf = ({ msgId }: Row) => msgId;
