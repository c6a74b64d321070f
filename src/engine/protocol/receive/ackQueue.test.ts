/*
 * Runs the ACK queue on a stopped clock against a connected hub, with mocks for the hub, REST and
 * the journal, to pin down when ids leave and by which way.
 */
import { expect, it, vi } from "vitest";
import { withStoppedClock } from "../../../../tests/support/protocolWorld";
import { createAckQueue } from "./ackQueue";

withStoppedClock();

function setUp() {
  const call = () => vi.fn(async (_ids: string[]) => undefined);
  const [ack, rest, clearJournal] = [call(), call(), call()];
  const queue = createAckQueue({ hub: () => ({ isConnected: () => true, ack }), rest, clearJournal });
  return { ...queue, ack, rest, clearJournal };
}

it("sends 300 ms after the first id, each id once, and clears only what is in the journal", async () => {
  const { queueAck, ack, clearJournal } = setUp();
  queueAck("a", { clearJournal: true });
  await vi.advanceTimersByTimeAsync(299);
  // At 299 ms a further id joins the running timer and does not restart it.
  queueAck("b");
  // The repeat comes without `clearJournal`, yet "a" keeps its earlier mark.
  queueAck("a");
  expect(ack).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(1);
  expect([ack.mock.calls, clearJournal.mock.calls]).toEqual([[[["a", "b"]]], [[["a"]]]]);
});

it("does not wait when many ids are queued, falls back to REST, and keeps the journal of what failed", async () => {
  const { queueAck, ack, rest, clearJournal } = setUp();
  ack.mockRejectedValue(new Error("lost"));
  rest.mockResolvedValueOnce(undefined).mockRejectedValue(new Error("offline"));
  for (let n = 0; n < 1200; n++) queueAck(`id${n}`, { clearJournal: true });
  await vi.advanceTimersByTimeAsync(0);
  // The 1200 ids make chunks of 500, 500 and 200; the second fails on both ways, which ends the
  // flush before the third.
  expect(rest.mock.calls.map(([ids]) => ids.length)).toEqual([500, 500]);
  expect(clearJournal.mock.calls).toEqual([rest.mock.calls[0]]);
});
