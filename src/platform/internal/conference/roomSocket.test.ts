/*
 * Counts how often `keepRoomSocket` connects within a minute of fake time, against a socket that
 * gets one message and breaks after a set time.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { keepRoomSocket } from "./roomSocket";

/** The server shuts out whoever enters a room more often. */
const ENTRIES_PER_MINUTE = 30;

const line = vi.hoisted(() => ({ holdsMs: 0, entries: 0 }));

vi.mock("../network/socket", () => ({
  socketClass: () =>
    class {
      onmessage?: (event: { data: string }) => void;
      onclose?: (event: { code: number }) => void;
      constructor() {
        line.entries++;
        setTimeout(() => this.onmessage?.({ data: "{}" }));
        setTimeout(() => this.onclose?.({ code: 1006 }), line.holdsMs);
      }
      close() {}
    },
}));

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

// The first two break within the steady time, so the waits grow to four seconds: at 10 ms that
// makes 18 entries. 5100 ms is long enough to reset the wait to 500 ms, which gives one entry
// every 5.6 seconds, 11 in all.
it.each([10, 1000, 5100])(
  "a line that breaks every %i ms never enters more often than the server allows",
  (ms) => {
    Object.assign(line, { holdsMs: ms, entries: 0 });
    const socket = keepRoomSocket("ws://room", { onOpen() {}, onFrame() {}, onLost() {}, onRefused() {} });
    vi.advanceTimersByTime(60_000);
    socket.close();
    expect(line.entries).toBeGreaterThan(5);
    expect(line.entries).toBeLessThan(ENTRIES_PER_MINUTE);
  },
);
