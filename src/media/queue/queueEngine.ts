import type { OutgoingMediaRow, OutgoingStage } from "../../chatdata/model/outgoingMedia";
import { bestEffort } from "../../foundation/async/bestEffort";
import { createSerialQueue } from "../../platform/serialQueue";
import type { MediaQueueDeps } from "./queueDeps";
import { classifyError, QueueRewindError } from "./queueErrors";
import {
  backoffMs,
  groupKeyOf,
  nextWakeAt,
  othersInGroup,
  phaseOf,
  planActions,
  type QueueAction,
  type QueueStep,
  staleRowIds,
  sweepRowIds,
} from "./queuePolicy";

export type MediaSendQueue = ReturnType<typeof createMediaSendQueue>;

type Row = OutgoingMediaRow;

/** Preparing needs no connection, so a few attempts tell as much as a day of them. */
const MAX_PREPARE_ATTEMPTS = 5;

const WRITE_FAILED = "[queue] запись очереди не удалась:";

/**
 * Drives every row through prepare, upload and commit. Whatever changes memory, and a step's claim, comes before
 * the first await, so a plan that is made in the very next moment sees it.
 */
export function createMediaSendQueue({ store, steps, sink, now, setTimer }: MediaQueueDeps) {
  const rows = new Map<string, Row>();
  const running = new Map<string, QueueStep>();
  const committing = new Set<string>();
  const context = { running, committing };
  const abortHooks = new Map<string, () => void>();
  /** The next failure of these rows is ignored, and so is an upload that succeeds all the same. */
  const abortedIds = new Set<string>();
  const publishedPhases = new Map<string, string>();
  /** Captions are handed on one after another, and whatever is sent next waits for that. */
  const captionsInTurn = createSerialQueue();
  let floodUntil = 0;
  /** Every start has a token of its own, so that one which was stopped while it read the table loads nothing. */
  let started: object | undefined;
  let cancelWake: (() => void) | undefined;

  const allRows = () => [...rows.values()];
  const membersOf = (groupKey: string) => allRows().filter((row) => groupKeyOf(row) === groupKey);

  /** A row that was cancelled, or dropped by a stop, takes no more writes. */
  async function patch(msgId: string, fields: Partial<Row>): Promise<void> {
    const row = rows.get(msgId);
    if (!row) return;
    rows.set(msgId, { ...row, ...fields });
    await store.update(msgId, fields);
  }

  function cleanSlate(stage: OutgoingStage): Partial<Row> {
    return { stage, attempts: 0, nextAttemptAt: null, lastError: null, lastProgressAt: now() };
  }

  function forget(msgId: string): void {
    rows.delete(msgId);
    publishedPhases.delete(msgId);
    sink.forget(msgId);
  }

  /** It has to be called before anything is awaited, or the rest of the album could leave without the row's caption. */
  const giveUp = (row: Row) => captionsInTurn(() => sink.givenUp(row, othersInGroup(allRows(), row)));

  async function fail(msgId: string, code: string, error?: unknown): Promise<void> {
    const row = rows.get(msgId);
    if (!row) return;
    const resumeStage = row.stage === "failed" ? row.resumeStage : row.stage;
    const givenUp = giveUp(row);
    try {
      await patch(msgId, {
        stage: "failed",
        resumeStage,
        lastError: code,
        lastProgressAt: now(),
        nextAttemptAt: null,
      });
    } finally {
      sink.markFailed(msgId);
      sink.fatal(row, code, error);
    }
    await givenUp;
  }

  function postpone(msgId: string, lastError: string, delayMs?: number): Promise<void> {
    const attempts = (rows.get(msgId)?.attempts ?? 0) + 1;
    return patch(msgId, { attempts, nextAttemptAt: now() + (delayMs ?? backoffMs(attempts)), lastError });
  }

  function abortStep(msgId: string): void {
    const abort = abortHooks.get(msgId);
    if (!abort) return;
    abortedIds.add(msgId);
    abort();
  }

  function pump(): void {
    if (!started) return;
    const time = now();
    for (const msgId of staleRowIds(allRows(), context, time, floodUntil))
      bestEffort(fail(msgId, "STALE"), WRITE_FAILED);
    for (const action of planActions(allRows(), context, time, floodUntil))
      bestEffort(run(action), WRITE_FAILED);
    publish(time);
    cancelWake?.();
    const wakeAt = nextWakeAt(allRows(), context, time, floodUntil);
    cancelWake = wakeAt === null ? undefined : setTimer(pump, Math.max(0, wakeAt - time));
  }

  function publish(time: number): void {
    for (const row of rows.values()) {
      const phase = phaseOf(row, context, time, floodUntil);
      const deadline = phase === "waiting" && floodUntil > time ? floodUntil : undefined;
      const signature = [phase, deadline, row.prepared?.size].join(":");
      if (publishedPhases.get(row.msgId) === signature) continue;
      publishedPhases.set(row.msgId, signature);
      sink.phase(row, phase, deadline);
    }
  }

  async function run(action: QueueAction): Promise<void> {
    if (action.kind === "commit") return runCommit(action.groupKey, action.msgIds);
    const { kind, msgId } = action;
    const row = rows.get(msgId);
    if (!row) return;
    running.set(msgId, kind);
    try {
      await (kind === "prepare" ? prepare(row) : upload(row));
    } catch (error) {
      await onStepError(msgId, error);
    } finally {
      running.delete(msgId);
      abortHooks.delete(msgId);
      abortedIds.delete(msgId);
      pump();
    }
  }

  async function prepare(row: Row): Promise<void> {
    const { msgId } = row;
    const prepared = await steps.prepare(
      row,
      (fraction) => sink.prepareProgress(row, fraction),
      registerAbortOf(msgId),
    );
    await patch(msgId, { ...cleanSlate("ready"), prepared });
  }

  async function upload(row: Row): Promise<void> {
    const { msgId, prepared } = row;
    if (!prepared) return patch(msgId, cleanSlate("queued"));
    const onProgress = (fraction: number) => sink.uploadProgress(row, fraction);
    await steps
      .upload(row, prepared, onProgress, registerAbortOf(msgId))
      .finally(() => sink.uploadProgress(row));
    if (!abortedIds.has(msgId)) await patch(msgId, cleanSlate("uploaded"));
  }

  function registerAbortOf(msgId: string) {
    return (abort: () => void) => {
      abortHooks.set(msgId, abort);
      // The row went before there was anything to abort.
      if (!rows.has(msgId)) abortStep(msgId);
    };
  }

  async function onStepError(msgId: string, error: unknown): Promise<void> {
    if (abortedIds.has(msgId) || !rows.has(msgId)) return;
    const failure = classifyError(error);
    if (failure.kind === "fatal") return fail(msgId, failure.code, error);
    if (failure.kind === "transient") {
      const isLast =
        running.get(msgId) === "prepare" && rows.get(msgId)?.attempts === MAX_PREPARE_ATTEMPTS - 1;
      return isLast ? fail(msgId, failure.code, error) : postpone(msgId, failure.code);
    }
    // The wait is the whole queue's, and no fault of this row's.
    floodUntil = Math.max(floodUntil, now() + failure.retryAfterMs);
    return patch(msgId, { lastError: "FLOOD_WAIT" });
  }

  async function runCommit(groupKey: string, msgIds: readonly string[]): Promise<void> {
    committing.add(groupKey);
    try {
      for (const msgId of msgIds) {
        await captionsInTurn(() => undefined);
        const row = rows.get(msgId);
        if (row?.stage !== "uploaded") continue;
        if (row.paused || (await commit(row)) === "stop") break;
      }
    } finally {
      committing.delete(groupKey);
      pump();
    }
  }

  async function commit(row: Row): Promise<"next" | "stop"> {
    try {
      await steps.commit(row);
    } catch (error) {
      return onCommitError(row.msgId, error);
    }
    forget(row.msgId);
    // The message is out, whatever becomes of its row.
    await store.remove([row.msgId]).catch((error) => console.warn(WRITE_FAILED, error));
    return "next";
  }

  async function onCommitError(msgId: string, error: unknown): Promise<"next" | "stop"> {
    if (error instanceof QueueRewindError) {
      await patch(msgId, cleanSlate("ready"));
      return "stop";
    }
    const failure = classifyError(error);
    if (failure.kind === "fatal") {
      await fail(msgId, failure.code, error);
      return "next";
    }
    await (failure.kind === "flood"
      ? postpone(msgId, "FLOOD_WAIT", failure.retryAfterMs)
      : postpone(msgId, failure.code));
    // The send has marked the message as failed, but the queue has not given up.
    if (rows.has(msgId)) sink.markSending(msgId);
    return "stop";
  }

  /** Writes to all of them at once: an upload that ends in between would start the next one. */
  async function patchAll(changed: readonly Row[], fields: Partial<Row>): Promise<void> {
    const writes = changed.map(({ msgId }) => patch(msgId, fields));
    pump();
    await Promise.all(writes);
  }

  return {
    async start(): Promise<void> {
      if (started) return;
      const token = {};
      started = token;
      const stored = await store.list();
      const existing = await store.existingMessageIds(stored.map(({ msgId }) => msgId));
      const swept = sweepRowIds(stored, existing, now());
      if (swept.length > 0) await store.remove(swept);
      const orphans = await store.sendingMediaWithoutRow();
      if (started !== token) return;
      for (const row of stored) if (!swept.includes(row.msgId)) rows.set(row.msgId, row);
      for (const msgId of orphans) sink.markFailed(msgId);
      pump();
    },

    /** Steps that are in flight run on, but find no row to write to. */
    stop(): void {
      started = undefined;
      for (const msgId of abortHooks.keys()) abortStep(msgId);
      cancelWake?.();
      for (const memory of [rows, running, committing, publishedPhases]) memory.clear();
      floodUntil = 0;
    },

    /** The rows are stored already, together with their messages. */
    add(added: readonly Row[]): void {
      for (const row of added) rows.set(row.msgId, row);
      pump();
    },

    /**
     * A video's compression and a transfer are cut off, and begin anew on resuming. All shorter work runs to its end.
     */
    pauseGroup(groupKey: string): Promise<void> {
      for (const { msgId } of membersOf(groupKey)) abortStep(msgId);
      return patchAll(membersOf(groupKey), { paused: true, attempts: 0, nextAttemptAt: null });
    },

    resumeGroup: (groupKey: string) =>
      patchAll(membersOf(groupKey), { paused: false, nextAttemptAt: null, lastProgressAt: now() }),

    /** `chatOf` answers with the chat of a draft, once there is one. */
    async moveToChats(chatOf: (conversationId: string) => string | null): Promise<void> {
      const writes = allRows().map((row) => {
        const conversationId = chatOf(row.conversationId);
        return conversationId && patch(row.msgId, { conversationId, lastProgressAt: now() });
      });
      pump();
      await Promise.all(writes);
    },

    /** Answers the row that there was. It is stored until the caller removes its message. */
    async cancel(msgId: string): Promise<Row | undefined> {
      const row = rows.get(msgId);
      abortStep(msgId);
      if (!row) return undefined;
      forget(msgId);
      const givenUp = giveUp(row);
      pump();
      // If the app is closed before the message is gone, it must not go out by itself.
      await store.update(msgId, { paused: true });
      await givenUp;
      return row;
    },

    /** False when the queue does not hold that message. */
    async retry(msgId: string): Promise<boolean> {
      const row = rows.get(msgId);
      if (!row) return false;
      if (row.stage === "failed") {
        sink.markSending(msgId);
        await patch(msgId, { ...cleanSlate(row.resumeStage ?? "queued"), resumeStage: null, paused: false });
      }
      pump();
      return true;
    },

    has: (msgId: string) => rows.has(msgId),

    /** For when the connection or the user is back. Only a wait that the server has asked for goes on. */
    tryNow(): Promise<void> {
      const isPausing = ({ nextAttemptAt, lastError }: Row) =>
        nextAttemptAt !== null && lastError !== "FLOOD_WAIT";
      return patchAll(allRows().filter(isPausing), { attempts: 0, nextAttemptAt: null });
    },
  };
}
