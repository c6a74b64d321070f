/*
 * Runs the real engine over an in-memory table, scripted steps and a sink that writes down what it
 * is told, all on a fake clock. A test builds these with queueOver, replaces a step or a store
 * function to cause trouble, starts the queue and lets virtual time pass. It then reads the
 * outcome from the order of sent messages, the marks, the last published phases and the rows left
 * in the table. The cases cover restarts, pausing, cancelling, retries, flood waits and the order
 * within albums.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { aRow, refusal } from "../../../tests/support/queueRows";
import type { OutgoingMediaRow } from "../../chatdata/model/outgoingMedia";
import { now, setTimer } from "../../platform/clock";
import type { MediaQueueDeps } from "./queueDeps";
import { createMediaSendQueue } from "./queueEngine";
import { QueueFatalError, QueueRewindError } from "./queueErrors";
import { STALE_MS } from "./queuePolicy";

type Steps = MediaQueueDeps["steps"];

// Time begins at 0, so a deadline in an expectation, such as 30000, is also the time that has
// passed since the start.
beforeEach(() => void vi.useFakeTimers({ now: 0 }));
afterEach(() => void vi.useRealTimers());

/**
 * Even 0 ms lets pending promises run on, which is enough for steps that succeed at once.
 */
const pass = (ms = 0) => vi.advanceTimersByTimeAsync(ms);
/**
 * Gives rows "a" and "b" of group "g", at positions 0 and 1.
 */
const album = (stage: OutgoingMediaRow["stage"]) =>
  [..."ab"].map((id, position) => aRow(id, { stage, groupId: "g", position }));

/** Every step succeeds at once, until a test says otherwise. */
function queueOver(...rows: OutgoingMediaRow[]) {
  const table = new Map(rows.map((row) => [row.msgId, row]));
  const phases: Record<string, string> = {};
  const marks: string[] = [];
  const sent: string[] = [];
  const steps = {
    prepare: vi.fn<Steps["prepare"]>(async () => ({ localPath: "/local", mime: "", size: 1 })),
    upload: vi.fn<Steps["upload"]>(async () => {}),
    commit: vi.fn<Steps["commit"]>(async ({ msgId }) => void sent.push(msgId)),
  };
  // The engine looks up these functions at each call, so a test may replace one after the queue is
  // made, as it may those of the sink.
  const store: MediaQueueDeps["store"] = {
    list: async () => [...table.values()],
    update: async (msgId, fields) => table.set(msgId, { ...table.get(msgId)!, ...fields }),
    remove: async (msgIds) => msgIds.map((msgId) => table.delete(msgId)),
    existingMessageIds: async (msgIds) => new Set(msgIds),
    sendingMediaWithoutRow: async () => [],
  };
  const sink: MediaQueueDeps["sink"] = {
    // Keeps the latest phase of each row: "waiting 30000" with a deadline, plain "paused" without
    // one, where trim drops the trailing space.
    phase: ({ msgId }, phase, floodUntil) =>
      Object.assign(phases, { [msgId]: [phase, floodUntil].join(" ").trim() }),
    // An empty record at the end therefore shows that the engine has let go of the rows it
    // published.
    forget: (msgId) => delete phases[msgId],
    prepareProgress() {},
    uploadProgress() {},
    markFailed: (msgId) => marks.push(`${msgId} failed`),
    markSending: (msgId) => marks.push(`${msgId} sending`),
    fatal: ({ msgId }, code) => marks.push(`${msgId} ${code}`),
    // The first of the others inherits the caption; a row without others leaves no mark.
    givenUp: async ({ msgId }, others) =>
      void others.slice(0, 1).map((heir) => marks.push(`${msgId} leaves its caption to ${heir.msgId}`)),
  };
  const queue = createMediaSendQueue({ store, steps, sink, now, setTimer });
  const start = () => queue.start().then(() => pass());
  return { queue, table, store, steps, sink, phases, marks, sent, start };
}

it("takes up every row where the last run left it, and fails messages that never got one", async () => {
  const { start, store, steps, sent, marks, table, phases } = queueOver(
    aRow("a"),
    aRow("b", { stage: "ready" }),
    aRow("c", { stage: "uploaded" }),
  );
  store.sendingMediaWithoutRow = async () => ["orphan"];
  await start();
  // Only "a" needs preparing, "a" and "b" need uploading, and "c" goes straight to its commit.
  expect([steps.prepare.mock.calls.length, steps.upload.mock.calls.length, sent]).toEqual([
    1,
    2,
    ["a", "b", "c"],
  ]);
  expect([marks, table.size, phases]).toEqual([["orphan failed"], 0, {}]);
});

it.each(["fails", "succeeds"])(
  "uploads a paused file anew, though its cut-off upload %s",
  async (outcome) => {
    const { start, queue, steps, table, phases, sent } = queueOver(...album("ready"));
    // The first upload hangs until it is aborted. The abort hook is the promise's own reject or
    // resolve, so both endings of a cut-off transfer are played.
    steps.upload.mockImplementationOnce(
      (_row, _prepared, _onProgress, registerAbort) =>
        new Promise((resolve, reject) => registerAbort(outcome === "fails" ? reject : resolve)),
    );
    await start();
    await queue.pauseGroup("g");
    await pass(60_000);
    expect(phases).toEqual({ a: "paused", b: "paused" });
    // The stage must not become "uploaded" even when the cut-off upload resolves, and its
    // rejection must not count as an attempt.
    expect(table.get("a")).toMatchObject({ stage: "ready", attempts: 0, paused: true });

    await queue.resumeGroup("g");
    await pass();
    // Three calls: the one that was cut off, then a full upload for each photo.
    expect([steps.upload.mock.calls.length, sent]).toEqual([3, ["a", "b"]]);
  },
);

it("ends a video's compression when it is paused, which lets the next one begin", async () => {
  const { start, queue, steps, sent } = queueOver(
    ...[..."ab"].map((msgId) => aRow(msgId, { mediaKind: "video" })),
  );
  steps.prepare.mockImplementationOnce(
    (_row, _onProgress, registerAbort) => new Promise((_, reject) => registerAbort(() => reject("aborted"))),
  );
  await start();
  // A row outside an album is addressed by its own id as the group key.
  await queue.pauseGroup("a");
  await pass();
  expect(sent).toEqual(["b"]);
  await queue.resumeGroup("a");
  await pass();
  expect(sent).toEqual(["b", "a"]);
});

it("does not begin the transfer of a file that was cancelled while it was encrypted", async () => {
  const { start, queue, steps, sent } = queueOver(aRow("a", { stage: "ready" }));
  const abort = vi.fn();
  // The cancel comes before any abort hook exists, so the engine finds nothing to abort then. It
  // has to call the hook as soon as it is registered, because the row is gone by that time.
  steps.upload.mockImplementationOnce(async (_row, _prepared, _onProgress, registerAbort) => {
    await queue.cancel("a");
    registerAbort(abort);
  });
  await start();
  expect([abort.mock.calls.length, sent]).toEqual([1, []]);
});

it("tries ever more rarely, gives up after a day, and goes on from the same step when asked", async () => {
  const { start, queue, steps, marks, sent } = queueOver(aRow("a", { stage: "ready" }));
  const times: number[] = [];
  steps.upload.mockImplementation(async () => {
    times.push(now() / 1000);
    throw new Error("offline");
  });
  await start();
  await pass(STALE_MS + 60_000);
  // The gaps are 2, 4, 8, 16 and 32 seconds, then 60 each time: they double up to a ceiling of one
  // minute.
  expect(times.slice(0, 8)).toEqual([0, 2, 6, 14, 30, 62, 122, 182]);
  expect(marks).toEqual(["a failed", "a STALE"]);

  steps.upload.mockResolvedValue();
  expect([await queue.retry("a"), await queue.retry("unknown")]).toEqual([true, false]);
  await pass();
  // No call to prepare, since the retry resumes at the stage in which the row failed, here
  // "ready".
  expect([marks.at(-1), steps.prepare.mock.calls, sent]).toEqual(["a sending", [], ["a"]]);
});

it.each([
  ["forward", 2 * STALE_MS],
  ["back", -2 * STALE_MS],
])("sends a photo that waits for its next attempt while the clock is put %s", async (_, jumpMs) => {
  // Starting at three times STALE_MS keeps the clock above zero after the jump back by two.
  vi.setSystemTime(3 * STALE_MS);
  const { start, steps, marks, sent } = queueOver(aRow("a", { stage: "ready", lastProgressAt: now() }));
  steps.upload.mockRejectedValueOnce(new Error("offline"));
  await start();
  // Measured by the shifted clock, the row would look long stale after the jump forward, and its
  // next attempt would lie far ahead after the jump back. Neither may happen.
  vi.setSystemTime(now() + jumpMs);
  await pass(60_000);
  expect([marks, sent]).toEqual([[], ["a"]]);
});

it("gives up a file that cannot be prepared within a minute, and tries again when asked", async () => {
  const { start, queue, steps, marks, sent } = queueOver(aRow("a"));
  steps.prepare.mockRejectedValue(new Error("the worker has crashed"));
  await start();
  await pass(60_000);
  // With waits of 2, 4, 8 and 16 seconds the fifth and last attempt comes after 30 seconds, well
  // within the minute.
  expect([steps.prepare.mock.calls.length, marks]).toEqual([5, ["a failed", "a NETWORK"]]);
  steps.prepare.mockResolvedValue({ localPath: "/local", mime: "", size: 1 });
  await queue.retry("a");
  await pass();
  expect(sent).toEqual(["a"]);
});

const flood = refusal(429, { error: "FLOOD_WAIT", retryAfter: 30 });

it("tries at once when the connection is back, but not before a flood wait is over", async () => {
  const { start, queue, steps, sent } = queueOver(
    aRow("a", { stage: "ready" }),
    aRow("b", { stage: "uploaded", conversationId: "other" }),
  );
  steps.upload.mockRejectedValueOnce(new Error("offline"));
  // A flood wait at the commit is noted on that row alone, so it does not hold back the upload of
  // "a".
  steps.commit.mockRejectedValueOnce(flood);
  await start();
  expect(sent).toEqual([]);
  // Clears the wait of "a" but passes over "b", whose last error is FLOOD_WAIT.
  await queue.tryNow();
  await pass();
  expect(sent).toEqual(["a"]);
  await pass(30_000);
  expect(sent).toEqual(["a", "b"]);
});

it("holds all uploads for a flood wait, and counts no attempt", async () => {
  const { start, queue, steps, phases, table, sent } = queueOver(aRow("a", { stage: "ready" }));
  steps.upload.mockRejectedValueOnce(flood);
  await start();
  // Another conversation makes no difference: a flood wait during an upload is kept for the whole
  // queue.
  queue.add([aRow("b", { conversationId: "other" })]);
  // One millisecond short of the deadline nothing may have left; the next one releases both.
  await pass(29_999);
  expect(phases).toEqual({ a: "waiting 30000", b: "waiting 30000" });
  expect(table.get("a")).toMatchObject({ attempts: 0, lastError: "FLOOD_WAIT" });
  await pass(1);
  expect(sent).toEqual(["a", "b"]);
});

it("holds only its own album for a flood wait at the commit, and counts that attempt", async () => {
  const { start, steps, table, marks, sent } = queueOver(
    ...album("uploaded"),
    aRow("c", { conversationId: "other" }),
  );
  steps.commit.mockRejectedValueOnce(flood);
  await start();
  // "b" stays behind although nothing is wrong with it, as it must not overtake "a". The mark "a
  // sending" takes back the failure that the send itself may have shown.
  expect([sent, marks, table.get("a")?.attempts]).toEqual([["c"], ["a sending"], 1]);
  await pass(30_000);
  expect(sent).toEqual(["c", "a", "b"]);
});

it.each([
  ["is refused for good", new QueueFatalError("MEDIA_META_MISSING"), ["b"], 0],
  ["has lost its descriptor", new QueueRewindError(), ["a", "b"], 1],
])("goes on with an album whose first photo %s", async (_, error, expected, uploads) => {
  const { start, steps, sent } = queueOver(...album("uploaded"));
  steps.commit.mockRejectedValueOnce(error);
  await start();
  // A refusal for good lets "b" go on alone without a new upload. A lost descriptor sends "a" back
  // to be uploaded once more, and "b" waits to follow it.
  expect([sent, steps.upload.mock.calls.length]).toEqual([expected, uploads]);
});

it.each([
  ["refused", false, ["a failed", "a HTTP_404", "b has the caption", "b sent"]],
  ["cancelled", true, ["b has the caption", "b sent"]],
])(
  "sends an album whose first photo is %s only once the next one has its caption",
  async (_, isCancelled, expected) => {
    const { start, queue, steps, sink, marks } = queueOver(...album("ready"));
    const takesMs = (ms: number) => new Promise<void>((resolve) => void setTimer(resolve, ms));
    steps.upload.mockImplementation(async ({ msgId }) => {
      // When refused, "a" fails at 10 ms and its caption arrives 30 ms later, at 40; when
      // cancelled at 0, the caption arrives at 30. The commit of "b" has to come after that in
      // both cases.
      await takesMs(msgId === "a" ? 10 : 20);
      if (msgId === "a") throw refusal(404);
    });
    steps.commit.mockImplementation(async ({ msgId }) => void marks.push(`${msgId} sent`));
    sink.givenUp = async (_row, [heir]) => {
      await takesMs(30);
      marks.push(`${heir?.msgId} has the caption`);
    };
    await start();
    // Not awaited: cancel ends only once the caption is handed on, and that needs the virtual time
    // which passes on the next line.
    if (isCancelled) void queue.cancel("a");
    await pass(100);
    expect(marks).toEqual(expected);
  },
);

it("leaves a sent message sent when its row cannot be removed", async () => {
  const { start, store, sent, marks } = queueOver(...album("uploaded"));
  store.remove = () => Promise.reject(new Error("disk full"));
  await start();
  // A minute gives a second send the chance to show itself. None comes, because the row leaves the
  // engine's memory before its removal is tried.
  await pass(60_000);
  expect([sent, marks]).toEqual([["a", "b"], []]);
});

it("starts nothing after a stop, not even from a table that was still being read", async () => {
  const { queue, steps } = queueOver(aRow("a"));
  // Left pending on purpose, so that the stop falls while the table is being read. The start then
  // finds that its token is no longer the current one and loads no rows.
  const starting = queue.start();
  queue.stop();
  await starting;
  await pass();
  expect([queue.has("a"), steps.prepare.mock.calls]).toEqual([false, []]);
});
