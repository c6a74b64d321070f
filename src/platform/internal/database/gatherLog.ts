import { PlatformError } from "../../nativeModule";
import type { SyncHandle } from "../storage/syncHandle";

/** With this many pages at once, beginning a write no longer counts. */
const ROOM_BYTES = 64 * 4096;

/** In SQLite's log each page follows a head of this length. */
const HEAD_BYTES = 24;

/**
 * SQLite writes a commit to its log in two pieces for each page, and to begin a write takes the browser longer than the
 * write. So from the first head on the pieces are gathered, and go out together, at the latest with the flush that ends
 * the commit.
 *
 * Behind that flush SQLite writes the rest of a page that fills up the disk's sector, and later reads this page. Such a
 * rest never has the length of a head, so it is written at once: of a commit that was answered nothing may stay behind.
 */
export function gatherLog(file: SyncHandle): void {
  const { read, write, getSize, truncate, flush } = file;
  let room = new Uint8Array(0);
  /** The place in the file of what was gathered last. */
  let [start, end] = [0, 0];
  let isWritten = true;

  /** What the disk refuses is not tried again: SQLite takes back a transaction of which a write or a flush has failed. */
  function writeOut(): void {
    if (isWritten) return;
    isWritten = true;
    const written = write.call(file, room.subarray(0, end - start), { at: start });
    // In a private window Chromium answers a refusal with a number far above the length.
    if (written !== end - start) throw new PlatformError("SQLITE_FULL", "the log was not written whole");
  }

  file.write = (bytes, { at }) => {
    const follows = !isWritten && at === end && at + bytes.length - start <= ROOM_BYTES;
    if (!follows) {
      writeOut();
      start = end = at;
      if (bytes.byteLength !== HEAD_BYTES) return write.call(file, bytes, { at });
    }
    if (room.length === 0) room = new Uint8Array(ROOM_BYTES);
    room.set(bytes, end - start);
    end += bytes.length;
    isWritten = false;
    return bytes.length;
  };
  // A read must not fail for a write. A transaction also reads its own pages while it is taken back.
  file.read = (bytes, { at }) => {
    const count = read.call(file, bytes, { at });
    const [from, to] = [Math.max(start, at), Math.min(end, at + bytes.length)];
    if (from >= to) return count;
    bytes.set(room.subarray(from - start, to - start), from - at);
    return Math.max(count, to - at);
  };
  file.getSize = () => Math.max(getSize.call(file), isWritten ? 0 : end);
  file.truncate = (size) => {
    writeOut();
    start = end = 0;
    truncate.call(file, size);
  };
  file.flush = () => {
    writeOut();
    flush.call(file);
  };
}
