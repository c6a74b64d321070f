/*
 * Runs the same writes, reads and truncations against two files in memory, one of them behind
 * gatherLog, and expects no difference between them. The plain file is the measure of what a
 * reader must see. A second test lets the disk refuse what was gathered, and expects that flush to
 * fail and the next one to write nothing.
 */
import { expect, it } from "vitest";
import { seededRandom } from "../../../../tests/support/seededRandom";
import type { SyncHandle } from "../storage/syncHandle";
import { gatherLog } from "./gatherLog";

/**
 * Must equal the head length in gatherLog: a write of another length starts no gathering.
 */
const HEAD = 24;
const PAGE = 4096;

/** A file in memory, which grows no longer than its disk has room for. */
function aFile() {
  const bytes = Buffer.alloc(1000 * PAGE);
  const disk = { size: 0, room: bytes.length, writes: 0, refusal: () => 0 };
  const file: SyncHandle = {
    read(target, { at }) {
      const found = bytes.subarray(at, Math.min(disk.size, at + target.length));
      target.set(found);
      return found.length;
    },
    write(source, { at }) {
      disk.writes++;
      if (at + source.length > disk.room) return disk.refusal();
      bytes.set(source, at);
      disk.size = Math.max(disk.size, at + source.length);
      return source.length;
    },
    getSize: () => disk.size,
    truncate: (size) => {
      disk.size = size;
    },
    flush: () => {},
    close: () => {},
  };
  return { file, disk, contents: () => bytes.subarray(0, disk.size) };
}

it("is at any time read as it was written, and leaves nothing behind once a commit has been flushed", () => {
  const random = seededRandom(1);
  const [gathering, plain] = [aFile(), aFile()];
  gatherLog(gathering.file);
  const write = (length: number, at: number) => {
    const bytes = new Uint8Array(length).fill(random.int(0, 255));
    for (const { file } of [gathering, plain]) expect(file.write(bytes, { at })).toBe(length);
    return at + length;
  };
  const read = ({ file }: typeof plain, at: number) => {
    const bytes = Buffer.alloc(PAGE);
    return [file.read(bytes, { at }), bytes.toString("hex"), file.getSize()];
  };
  let end = 0;
  for (let commit = 0; commit < 60; commit++) {
    // SQLite begins anew after a checkpoint, and where a transaction began that was taken back.
    if (end > 800 * PAGE || random.chance(0.2)) end = random.int(0, end / PAGE) * 100;
    for (let page = random.int(1, 80); page > 0; page--) {
      // The inner call runs first: from 0 on, the head takes 0 to 24 and the page 24 to 4120.
      end = write(PAGE, write(HEAD, end));
      const at = random.int(0, end);
      if (random.chance(0.1)) expect(read(gathering, at)).toEqual(read(plain, at));
    }
    gathering.file.flush();
    // The sector can end within the head of the page that fills it up.
    for (const rest of random.pick([[], [152], [16, PAGE], [PAGE]])) end = write(rest, end);
    // No second flush comes before this, so a rest that was only gathered would be missing here.
    expect(gathering.contents().equals(plain.contents())).toBe(true);
    if (random.chance(0.1)) for (const { file } of [gathering, plain]) file.truncate(end);
  }
  // A commit of 80 pages takes 160 plain writes but three gathered ones: 63 pages and a head fill
  // the room, the 64th page goes directly, and the last 16 go out with the flush.
  expect(gathering.disk.writes).toBeLessThan(plain.disk.writes / 10);
});

it.each([
  [
    "an exception",
    () => {
      throw new DOMException("no space", "QuotaExceededError");
    },
  ],
  ["a smaller number", () => 7],
  ["a huge number, as in a private window", () => 2 ** 32 - 8],
])("fails the flush of what the disk refuses with %s, and does not write it later", (_, refusal) => {
  const { file, disk } = aFile();
  gatherLog(file);
  Object.assign(disk, { room: 0, refusal });
  file.write(new Uint8Array(HEAD).fill(1), { at: 0 });
  expect(() => file.flush()).toThrow();
  // SQLite still reads its pages while it takes the transaction back.
  const bytes = new Uint8Array(HEAD);
  file.read(bytes, { at: 0 });
  expect(bytes).toEqual(new Uint8Array(HEAD).fill(1));
  // There is room again, but the failed flush marked the bytes as written before it tried, so this
  // one must send nothing.
  disk.room = PAGE;
  file.flush();
  expect(disk.size).toBe(0);
});
