import { PlatformError } from "../../nativeModule";

/** With this many pages at once, beginning a write no longer counts. */
const ROOM_BYTES = 64 * 4096;

/** The browser's handle of a file in a worker, as far as SQLite uses it. */
export interface SyncFile {
  read(bytes: ArrayBufferView, options?: { at?: number }): number;
  write(bytes: ArrayBufferView, options?: { at?: number }): number;
  getSize(): number;
  truncate(size: number): void;
  flush(): void;
  close(): void;
}

/** Bytes that follow one another in a file, and have not reached it. */
interface Gathered {
  start: number;
  length: number;
  room: Uint8Array;
}

/**
 * SQLite writes its log in two pieces for each page, and to begin a write takes the browser longer than the write.
 * So pieces that follow one another are gathered, and go out together before anything else is done with their file.
 * SQLite answers for a commit only after a flush. So a page that dies takes along nothing that anybody was promised.
 */
export function gatherWrites(handles: SyncFile): void {
  const files = new WeakMap<SyncFile, Gathered>();
  const { write } = handles;

  /** What a full disk refuses stays here, so that the flush behind it fails too, and with it the commit. */
  function writeOut(file: SyncFile): void {
    const gathered = files.get(file);
    if (!gathered?.length) return;
    const { start, length, room } = gathered;
    const written = write.call(file, room.subarray(0, length), { at: start });
    if (written < length) throw new PlatformError("SQLITE_FULL", "the file was not written whole");
    gathered.length = 0;
  }

  function before<Args extends unknown[], Result>(act: (this: SyncFile, ...args: Args) => Result) {
    return function (this: SyncFile, ...args: Args): Result {
      writeOut(this);
      return act.apply(this, args);
    };
  }

  handles.write = function (data, options) {
    const bytes = new Uint8Array(data.buffer, data.byteOffset, data.byteLength);
    const at = options?.at;
    const gathered = files.get(this) ?? { start: 0, length: 0, room: new Uint8Array(ROOM_BYTES) };
    files.set(this, gathered);
    const follows = at === gathered.start + gathered.length && gathered.length + bytes.length <= ROOM_BYTES;
    if (!follows) writeOut(this);
    if (at === undefined || bytes.length > ROOM_BYTES) return write.call(this, data, options);
    if (gathered.length === 0) gathered.start = at;
    gathered.room.set(bytes, gathered.length);
    gathered.length += bytes.length;
    return bytes.length;
  };
  handles.read = before(handles.read);
  handles.getSize = before(handles.getSize);
  handles.truncate = before(handles.truncate);
  const flush = before(handles.flush);
  handles.flush = function () {
    try {
      flush.call(this);
    } finally {
      // After a failure SQLite takes the commit back, and must not find it in its log at the next start.
      const gathered = files.get(this);
      if (gathered) gathered.length = 0;
    }
  };
  handles.close = before(handles.close);
}
