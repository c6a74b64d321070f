/*
 * Runs a kept list against a pretend disk that can fail to read or write on demand. Each row acts
 * on a fresh list, then fake time passes so that retries fall due. In the end the known value, the
 * last one shown and the text on disk must agree, and the number of writes must match.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { keepValue } from "./keepValue";

const FAILURE = new Error("disk I/O error");
const parseList = (stored: unknown): string[] => (Array.isArray(stored) ? stored : []);
const add = (item: string) => (list: string[]) => [...list, item];
/**
 * Returns the very same list when the item is absent, which is how a change says that it changed
 * nothing.
 */
const without = (item: string) => (list: string[]) =>
  list.includes(item) ? list.filter((other) => other !== item) : list;

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, "warn").mockImplementation(() => {});
});
afterEach(() => {
  vi.useRealTimers();
});

function setUp() {
  const disk = {
    text: '["stored"]',
    writes: 0,
    failsToRead: false,
    failsToWrite: false,
    duringWrite: (): unknown => undefined,
  };
  const shown: string[][] = [];
  const place = {
    name: "list",
    async read() {
      if (disk.failsToRead) throw FAILURE;
      return disk.text;
    },
    async write(text: string) {
      // A write can fail after it has been carried out.
      disk.text = text;
      disk.writes++;
      // Not awaited, so a change started here is made while this write is still under way.
      disk.duringWrite();
      if (disk.failsToWrite) throw FAILURE;
    },
  };
  const list = keepValue(place, parseList, (value) => shown.push(value));
  return { disk, shown, list };
}

type Given = ReturnType<typeof setUp>;

// The columns are the name, the act, the final list and the number of writes, failed ones
// included.
it.each<[string, (given: Given) => unknown, string[], number]>([
  ["reads", ({ list }) => list.read(), ["stored"], 0],
  ["adds before the first read", ({ list }) => list.change(add("new")), ["stored", "new"], 1],
  ["removes what it has not read yet", ({ list }) => list.change(without("stored")), [], 1],
  [
    "stores two changes of one turn at once",
    ({ list }) => Promise.all([list.change(add("a")), list.change(add("b"))]),
    ["stored", "a", "b"],
    1,
  ],
  [
    "does not write what has not changed",
    async ({ list }) => {
      await list.read();
      await list.change(without("other"));
    },
    ["stored"],
    0,
  ],
  [
    "writes over nothing that it could not read",
    async ({ list, disk }) => {
      disk.failsToRead = true;
      await expect(list.read()).rejects.toBe(FAILURE);
      await expect(list.change(add("new"))).rejects.toBe(FAILURE);
      // The change shows at once on top of an empty list, while the disk keeps its text until a
      // read succeeds.
      expect([list.known, disk.text]).toEqual([["new"], '["stored"]']);
      disk.failsToRead = false;
    },
    ["stored", "new"],
    1,
  ],
  [
    "repeats a failed write by itself",
    async ({ list, disk }) => {
      disk.failsToWrite = true;
      await expect(list.change(add("new"))).rejects.toBe(FAILURE);
      disk.failsToWrite = false;
    },
    ["stored", "new"],
    2,
  ],
  [
    "takes back a change whose write is under way",
    async ({ list, disk }) => {
      const before = await list.read();
      // This runs again in the second write, where the list is already `before`, so no third write
      // follows.
      disk.duringWrite = () => list.change(() => before);
      await list.change(add("a"));
    },
    ["stored"],
    2,
  ],
  [
    "takes back a change whose write has failed, though the storage has it",
    async ({ list, disk }) => {
      const before = await list.read();
      disk.failsToWrite = true;
      await expect(list.change(add("a"))).rejects.toBe(FAILURE);
      disk.failsToWrite = false;
      // The failed write left "a" on disk, so going back to the old value has to be written too.
      await list.change(() => before);
    },
    ["stored"],
    2,
  ],
])("%s", async (_, act, value, writes) => {
  const given = setUp();
  await act(given);
  // Outlasts the waits before retries, and would also bring out a write too many.
  await vi.advanceTimersByTimeAsync(100_000);
  const { disk, shown, list } = given;
  expect([list.known, shown.at(-1), JSON.parse(disk.text)]).toEqual([value, value, value]);
  expect(disk.writes).toBe(writes);
});
