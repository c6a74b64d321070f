/*
 * Compares a file behind gatherWrites with a plain one that gets the same writes and truncations:
 * the counts and sizes they report along the way, and their bytes after a flush. A second test
 * fills the disk and follows one refused write through a read and two flushes.
 */
import { expect, it } from "vitest";
import { seededRandom } from "../../../../tests/support/seededRandom";
import { gatherWrites, type SyncFile } from "./gatherWrites";

/** A file in memory, which takes no more than its disk has room for. */
function aFile() {
  const disk = { bytes: new Uint8Array(0), room: Number.POSITIVE_INFINITY, writes: 0 };
  const resize = (size: number) => {
    const bytes = new Uint8Array(size);
    bytes.set(disk.bytes.subarray(0, size));
    disk.bytes = bytes;
  };
  // Takes exactly the part that was passed: gathered bytes arrive as a piece of a much larger
  // buffer.
  const view = ({ buffer, byteOffset, byteLength }: ArrayBufferView) =>
    new Uint8Array(buffer, byteOffset, byteLength);
  const file: SyncFile = {
    read(target, { at = 0 } = {}) {
      const found = disk.bytes.subarray(at, at + target.byteLength);
      view(target).set(found);
      return found.length;
    },
    write(source, { at = 0 } = {}) {
      disk.writes++;
      // A full disk takes what fits: with room for 10, only 2 of 8 bytes at 8 are taken. Without
      // the lower bound of 0, a negative length would count from the end.
      const bytes = view(source).subarray(0, Math.max(0, disk.room - at));
      if (at + bytes.length > disk.bytes.length) resize(at + bytes.length);
      disk.bytes.set(bytes, at);
      return bytes.length;
    },
    getSize: () => disk.bytes.length,
    truncate: resize,
    flush: () => {},
    close: () => {},
  };
  return { file, disk };
}

it("gives back at any time what was written last, and has all of it on the disk after a flush", () => {
  const random = seededRandom(1);
  const [gathering, plain] = [aFile(), aFile()];
  gatherWrites(gathering.file);
  let end = 0;
  for (let step = 0; step < 2000; step++) {
    const at = random.chance(0.8) ? end : random.int(0, 5000);
    const bytes = Uint8Array.from({ length: random.int(1, 200) }, () => random.int(0, 255));
    end = at + bytes.length;
    const read = ({ file }: typeof plain) => [file.read(new Uint8Array(300), { at }), file.getSize()];
    for (const { file } of [gathering, plain]) {
      expect(file.write(bytes, { at })).toBe(bytes.length);
      if (step % 50 === 0) file.truncate(end);
    }
    if (step % 30 === 0) expect(read(gathering)).toEqual(read(plain));
    if (step % 20 !== 0) continue;
    gathering.file.flush();
    expect(gathering.disk.bytes).toEqual(plain.disk.bytes);
  }
  expect(gathering.disk.writes).toBeLessThan(plain.disk.writes / 2);
});

it("fails the flush of what the disk has refused, and does not write it later", () => {
  const { file, disk } = aFile();
  gatherWrites(file);
  disk.room = 0;
  file.write(new Uint8Array(8), { at: 0 });
  expect(() => file.read(new Uint8Array(8))).toThrow();
  // The read has failed but kept the bytes, so the flush tries them again and fails too. Only then
  // are they dropped.
  expect(() => file.flush()).toThrow();
  disk.room = 8;
  file.flush();
  expect(disk.bytes).toHaveLength(0);
});
