/*
 * Checks which keys the table of `createLiveKeys` takes in, and that failed or late reads neither
 * lose nor revive entries. Each test lays a table on a pretend disk through `keysOver`, works on
 * the real `keepValue`, and then compares the answers with the text that was written.
 */
import { expect, it, vi } from "vitest";
import { keepValue } from "../../foundation/keepValue";
import { createLiveKeys, type LiveKeyRule, parseTable } from "./liveKeys";

/**
 * The disk is one string, so a table passes through JSON and `parseTable` as it would in storage.
 * `kept` is made once, because the methods must share what it knows.
 */
function keysOver(table: object) {
  const disk = { text: JSON.stringify(table) };
  const read = vi.fn(async () => disk.text);
  const place = { name: "liveKeys", read, write: async (text: string) => Object.assign(disk, { text }) };
  const kept = keepValue(place, parseTable);
  return { ...createLiveKeys(() => kept), read, stored: () => JSON.parse(disk.text) };
}

/**
 * The four states of the conversation, in the order in which the columns of results below are
 * read.
 */
const HELD = [
  {},
  { chat: { sessionId: "s", key: "offered" } },
  { chat: { sessionId: "s", key: "first" } },
  { chat: { sessionId: "old", key: "first" } },
];

// For example, a peer's key for "s" while the session is known to be "other" is refused over an
// empty table. Over itself the answer is true all the same, since it tells what is held, not
// whether something was written.
it.each<[LiveKeyRule, boolean[]]>([
  [{ kind: "own" }, [true, true, true, true]],
  [{ kind: "peer", knownSessionId: "s" }, [true, true, false, true]],
  [{ kind: "peer" }, [true, true, false, false]],
  [{ kind: "peer", knownSessionId: "other" }, [false, true, false, false]],
  [{ kind: "ifEmpty" }, [true, true, false, false]],
])("takes a key under %j over nothing, itself, another key and another session: %j", async (rule, taken) => {
  for (const [index, held] of HELD.entries()) {
    const keys = keysOver(held);
    expect(await keys.rememberLiveKey("chat", "s", "offered", rule)).toBe(taken[index]);
    // A refused key must leave the table untouched, not merely be reported as refused.
    expect(keys.stored()).toEqual(taken[index] ? HELD[1] : held);
  }
});

it("loses no other conversation's key to reads that failed", async () => {
  const keys = keysOver({ other: { sessionId: "o", key: "theirs" } });
  // Only the first read fails. A change built on an empty table at that moment would wipe out the
  // entry of "other".
  keys.read.mockRejectedValueOnce(new Error("busy"));
  await keys.rememberLiveKey("chat", "s", "ours", { kind: "own" });
  expect([await keys.liveKeyFor("other", "o"), await keys.liveKeyFor("chat", "s")]).toEqual([
    "theirs",
    "ours",
  ]);
  // The write may land after the answers are given, so the disk is polled.
  await expect.poll(() => Object.keys(keys.stored())).toEqual(["other", "chat"]);
});

it("does not bring keys back by a read that a sign-out has overtaken", async () => {
  const keys = keysOver({ chat: { sessionId: "s", key: "first" } });
  // The read begins first and is still under way when the table is emptied. Its late result must
  // not count.
  const [key] = await Promise.all([keys.liveKeyFor("chat", "s"), keys.forgetAllLiveKeys()]);
  expect([key, keys.stored()]).toEqual([null, {}]);
});
