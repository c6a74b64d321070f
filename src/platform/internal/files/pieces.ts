import { PlatformError } from "../../nativeModule";
import { isNode } from "../runtime";
import type { Bytes } from "../seal";

// These readers fill one buffer again and again, so a piece is good only until the next is asked for.
// Fresh memory for every piece takes ten times as long as the reading does, and piles up until it is collected.
// Only Safari before its version 26 has no such reader, and is given the fresh memory.

const ARRIVAL_BYTES = 256 * 1024;

/** Chromium collects a file's reader that only its own pending read refers to, and that read then never ends. */
const busyReaders = new Set<ReadableStreamBYOBReader>();

function readInto(reader: ReadableStreamBYOBReader, view: Bytes) {
  busyReaders.add(reader);
  return reader.read(view).finally(() => busyReaders.delete(reader));
}

function fillingReaderOf(stream: ReadableStream<Bytes>): ReadableStreamBYOBReader | undefined {
  try {
    return stream.getReader({ mode: "byob" });
  } catch (error) {
    if (error instanceof TypeError) return undefined;
    throw error;
  }
}

async function* freshPiecesOf(file: Blob, pieceBytes: number): AsyncGenerator<Bytes> {
  let start = 0;
  do {
    yield new Uint8Array(await file.slice(start, start + pieceBytes).arrayBuffer());
    start += pieceBytes;
  } while (start < file.size);
}

async function* freshArrivalsOf(stream: ReadableStream<Bytes>): AsyncGenerator<Bytes> {
  const reader = stream.getReader();
  for (;;) {
    const { done, value } = await reader.read();
    if (done) return;
    yield value;
  }
}

/** All pieces but the last have the given size. An empty file has one empty piece. */
export async function* piecesOf(file: Blob, pieceBytes: number): AsyncGenerator<Bytes> {
  const reader = fillingReaderOf(file.stream());
  if (!reader) return yield* freshPiecesOf(file, pieceBytes);
  let buffer = new ArrayBuffer(Math.min(pieceBytes, file.size));
  let left = file.size;
  try {
    do {
      const length = Math.min(pieceBytes, left);
      for (let filled = 0; filled < length; ) {
        const { done, value } = await readInto(reader, new Uint8Array(buffer, filled, length - filled));
        if (done) throw new PlatformError("EIO", "the file ended before its size");
        buffer = value.buffer;
        filled += value.length;
      }
      yield new Uint8Array(buffer, 0, length);
      left -= length;
    } while (left > 0);
  } finally {
    await reader.cancel();
  }
}

/** Yields the bytes as soon as they have come, however few. */
export async function* arrivalsOf(stream: ReadableStream<Bytes>): AsyncGenerator<Bytes> {
  const reader = fillingReaderOf(stream);
  if (!reader) return yield* freshArrivalsOf(stream);
  let buffer = new ArrayBuffer(ARRIVAL_BYTES);
  for (;;) {
    const { done, value } = await readInto(reader, new Uint8Array(buffer));
    if (done) return;
    yield value;
    buffer = value.buffer;
  }
}

/**
 * Frees the bytes at once, by sending them where nobody listens. The browser's cipher answers in fresh memory, of which
 * the collector would let a hundred megabytes pile up.
 */
export function release({ buffer }: Bytes): void {
  if (isNode) return;
  const { port1, port2 } = new MessageChannel();
  port1.postMessage(null, [buffer]);
  port2.close();
  port1.close();
}
