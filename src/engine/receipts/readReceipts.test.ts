/*
 * Drives the read receipts with a fake server call that records each reported time and stays
 * pending until a test rejects it. A test moves the read position with advance, fails chosen
 * reports, then asks for a retry and compares the recorded times with those expected. No report
 * here ever succeeds, so a position counts as reported from the moment its request is sent.
 */
import { afterEach, expect, it, vi } from "vitest";
import { announceConnection } from "../../foundation/onReturn";
import { createReadReceipts } from "./readReceipts";

afterEach(() => void vi.restoreAllMocks());

const NOT_MINE = new Error('HubException: {"type":"error","error":"CHAT_NOT_PARTICIPANT"}');

function setUp() {
  vi.spyOn(console, "warn").mockImplementation(() => undefined);
  const reports: { time: number; fail(error: Error): Promise<unknown> }[] = [];
  const onNotParticipant = vi.fn();
  const markReadUpTo = vi.fn(async (_id: string, _time: number) => undefined);
  const receipts = createReadReceipts({
    onNotParticipant,
    markReadUpTo,
    readHistory: (_, maxDate) =>
      new Promise((_resolve, reject) =>
        reports.push({ time: Date.parse(maxDate), fail: async (error) => reject(error) }),
      ),
  });
  return { receipts, reports, onNotParticipant, markReadUpTo, times: () => reports.map(({ time }) => time) };
}

it("marks every position locally, and reports only one that moves forward", () => {
  const { receipts, times, markReadUpTo } = setUp();
  // Time 0 is dropped outright. 90 and the second 100 are still marked locally, but neither passes
  // the reported 100, so no request goes out for them.
  for (const time of [0, 100, 90, 100, 110]) receipts.advance("chat", time);
  receipts.retry("chat");
  expect(times()).toEqual([100, 110]);
  expect(markReadUpTo.mock.calls.map(([, time]) => time)).toEqual([100, 90, 100, 110]);
});

it("repeats the newest position after its report failed, but not after an older one did", async () => {
  const { receipts, reports, times } = setUp();
  receipts.advance("chat", 100);
  receipts.advance("chat", 200);
  await reports[0]?.fail(new Error("offline"));
  receipts.retry("chat");
  expect(times()).toEqual([100, 200]);

  await reports[1]?.fail(new Error("offline"));
  receipts.retry("chat");
  expect(times()).toEqual([100, 200, 200]);

  await reports[2]?.fail(new Error("offline"));
  // No call to retry this time: the one that the failed report left behind runs when the
  // connection is announced.
  announceConnection();
  expect(times()).toEqual([100, 200, 200, 200]);
});

it("gives up a chat that the user is not in", async () => {
  const { receipts, reports, onNotParticipant } = setUp();
  receipts.advance("left", 100);
  await reports[0]?.fail(NOT_MINE);
  expect(onNotParticipant.mock.calls).toEqual([["left"]]);
});
