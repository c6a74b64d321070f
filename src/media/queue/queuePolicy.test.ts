/*
 * Fixes the rules of the send queue by calling its functions directly: which steps and commits are
 * planned, how an error is sorted, which rows are swept and how a batch is laid out. Time and new
 * ids are passed in as arguments, so an expected value can be an exact number or id. The planning
 * and sweeping cases share one row builder and override only the fields that matter to them.
 */
import { describe, expect, it } from "vitest";
import { aRow, refusal } from "../../../tests/support/queueRows";
import type { OutgoingMediaRow } from "../../chatdata/model/outgoingMedia";
import { MediaTooLargeError } from "../limits";
import { classifyError } from "./queueErrors";
import { FAILED_RETENTION_MS, planActions, sweepRowIds } from "./queuePolicy";
import {
  buildBatchRows,
  captionSeriesAnchor,
  type MediaBatchItem,
  type PlannedKind,
  planSendBatch,
} from "./sendBatch";

/**
 * With nothing in flight, a plan depends on the rows alone. planActions only reads this context,
 * so all cases can share it.
 */
const IDLE = { running: new Map(), committing: new Set<string>() };
const ready = { stage: "ready" } as const;
const uploaded = { stage: "uploaded" } as const;
const video = { mediaKind: "video" } as const;
/**
 * This must count as a long transfer. Otherwise "c" and "d" would take both upload places in the
 * case with the videos, and the voice message "g" would get none.
 */
const large = { localPath: "/local", mime: "video/mp4", size: 100_000_000 };

/**
 * Each call starts again at "#1", so the ids in an expectation also show the order in which they
 * were drawn.
 */
function counter() {
  let last = 0;
  return () => `#${++last}`;
}

// Steps come first, in queue order, then at most one commit. In the case with videos, "b" and "d"
// get no place because "a" and "c" are already the one long prepare and the one long upload. The
// voice message "h" waits behind "g", which is in its line, while the file "i" has a line of its
// own and commits.
it.each<[string, OutgoingMediaRow[], string[]]>([
  [
    "one prepare beside two uploads",
    [aRow("a"), aRow("b"), ...[..."cde"].map((id) => aRow(id, ready))],
    ["prepare a", "upload c", "upload d"],
  ],
  ["past a row that waits", [aRow("a", { nextAttemptAt: 11 }), aRow("b")], ["prepare b"]],
  [
    "no commit behind an unfinished group of the same chat",
    [aRow("a", ready), aRow("b", uploaded), aRow("c", { ...uploaded, conversationId: "other" })],
    ["upload a", "commit c"],
  ],
  [
    "a photo and a voice message past videos, whatever these still need",
    [
      ...[..."ab"].map((id) => aRow(id, video)),
      ...[..."cd"].map((id) => aRow(id, { ...video, ...ready, prepared: large })),
      aRow("f"),
      aRow("g", { ...ready, mediaKind: "voice" }),
      aRow("h", { ...uploaded, mediaKind: "voice" }),
      aRow("i", { ...uploaded, mediaKind: "file" }),
    ],
    ["prepare a", "upload c", "prepare f", "upload g", "commit i"],
  ],
  [
    "a commit behind paused and failed groups",
    [aRow("a", { paused: true }), aRow("b", { stage: "failed" }), aRow("c", uploaded)],
    ["commit c"],
  ],
  [
    "an album in its order, without its failed photo",
    [
      aRow("a", { ...uploaded, groupId: "g", position: 2 }),
      aRow("b", { stage: "failed", groupId: "g", position: 1 }),
      aRow("c", { ...uploaded, groupId: "g", enqueuedAt: 1 }),
    ],
    ["commit c,a"],
  ],
])("plans %s", (_, rows, expected) => {
  // At time 10 a row held until 11 still waits, and a flood wait that ended at 0 holds back
  // nothing.
  const actions = planActions(rows, IDLE, 10, 0);
  // A commit has a list of ids, which the template joins with commas: "commit c,a".
  expect(
    actions.map((action) => `${action.kind} ${"msgId" in action ? action.msgId : action.msgIds}`),
  ).toEqual(expected);
});

// A known fatal code wins over the status, so a 500 can be fatal. Any other 5xx is named by its
// status, even if it has a code. The wait is given in seconds and returned in milliseconds, with
// 60 seconds where none is given. A status that is only part of a message's text is not read.
it.each([
  [new MediaTooLargeError(), { kind: "fatal", code: "CHAT_MEDIA_TOO_LARGE" }],
  [refusal(500, { error: "CHAT_NOT_PARTICIPANT" }), { kind: "fatal", code: "CHAT_NOT_PARTICIPANT" }],
  [refusal(404), { kind: "fatal", code: "HTTP_404" }],
  [refusal(503, { error: "INTERNAL" }), { kind: "transient", code: "HTTP_503" }],
  [refusal(429), { kind: "transient", code: "NETWORK" }],
  [refusal(429, { error: "FLOOD_WAIT", retryAfter: 30 }), { kind: "flood", retryAfterMs: 30_000 }],
  [new Error('HubException: {"error":"FLOOD_WAIT"}'), { kind: "flood", retryAfterMs: 60_000 }],
  [new Error("Upload failed with status 403"), { kind: "transient", code: "NETWORK" }],
])("classifies %j as %j", (error, expected) => {
  expect(classifyError(error)).toEqual(expected);
});

// The limit itself is still within the retention: "new" is exactly FAILED_RETENTION_MS old and
// stays. Age does not matter to "paused", which has not failed.
it("sweeps rows without a message, and those that failed a month ago", () => {
  const rows = [
    aRow("gone"),
    aRow("old", { stage: "failed" }),
    aRow("paused", { paused: true }),
    aRow("new", { stage: "failed", lastProgressAt: 1 }),
  ];
  expect(sweepRowIds(rows, new Set(["old", "paused", "new"]), FAILED_RETENTION_MS + 1)).toEqual([
    "gone",
    "old",
  ]);
});

describe("a batch", () => {
  // Each entry is an item's index followed by its group id, if it has one. In "pvp" the second
  // photo moves ahead of the video into the first photo's album. Twelve photos make albums of ten
  // and two.
  it.each([
    ["pvp", "0#1 2#1 1"],
    ["opop", "0 1#1 3#1 2"],
    ["p".repeat(12), `${[...Array(10).keys()].map((index) => `${index}#1`).join(" ")} 10#2 11#2`],
  ])("of the kinds %s is grouped as %s", (letters, expected) => {
    const kinds = [...letters].map(
      (letter): PlannedKind => (letter === "o" ? "other" : letter === "p" ? "photo" : "video"),
    );
    const plan = planSendBatch(kinds, undefined, counter());
    expect(plan.map(({ index, groupId = "" }) => index + groupId).join(" ")).toBe(expected);
  });

  const item = (mediaKind: MediaBatchItem["mediaKind"]) => ({ mediaKind, srcPath: "/a", pick: { mime: "" } });
  const caption = { body: "Look" };

  it("gives the caption and the reply to its first message only", () => {
    const replyTo = { senderId: "anna", msgId: "q", excerpt: "?" };
    const items = [item("photo"), item("video"), item("photo")];
    const { rows, messages } = buildBatchRows("chat", items, { caption, replyTo }, 100, counter());
    expect(messages.map(({ body, replyTo, sentAt }) => [body, replyTo, sentAt])).toEqual([
      ["Look", replyTo, 100],
      ["", undefined, 101],
      ["", undefined, 102],
    ]);
    // The rows follow the plan and not the picked order: both photos, then the video, whose
    // position starts again at 0 and which alone has an id for a poster.
    expect(rows.map(({ position, thumbRandomId }) => [position, thumbRandomId !== null])).toEqual([
      [0, false],
      [1, false],
      [0, true],
    ]);
    expect(captionSeriesAnchor(messages)).toEqual({ msgId: messages[1]?.msgId, groupId: "#1" });
  });

  // A lone photo gets a group only if its caption continues. The group's id is drawn before the
  // message's, hence "#1" and "#2".
  it.each([
    [false, null],
    [true, { msgId: "#2", groupId: "#1" }],
  ])("of one photo whose caption continues (%s) has the anchor %j", (captionContinues, anchor) => {
    const { messages } = buildBatchRows("chat", [item("photo")], { caption, captionContinues }, 0, counter());
    expect(captionSeriesAnchor(messages)).toEqual(anchor);
  });
});
