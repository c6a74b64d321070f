import { isNode } from "../runtime";
import type { Bytes } from "../seal";
import type { FileSource } from "./disk";
import { memoryDisk } from "./memoryDisk";
import { opfsDisk } from "./opfsDisk";

export const disk = isNode ? memoryDisk : opfsDisk;

export function sourceOf(blob: Blob): FileSource {
  return {
    size: blob.size,
    read: async (start, end) => new Uint8Array(await blob.slice(start, end).arrayBuffer()),
    blob: () => blob,
  };
}

/** Yields at least one piece: an empty file has one empty piece. */
export async function* piecesOf(source: FileSource, pieceBytes: number): AsyncGenerator<Bytes> {
  let start = 0;
  do {
    yield await source.read(start, start + pieceBytes);
    start += pieceBytes;
  } while (start < source.size);
}

/** Writes all of the pieces, or leaves things as they were. */
export async function writeWhole(
  path: string,
  pieces: Iterable<Uint8Array> | AsyncIterable<Uint8Array>,
  mode?: "append",
): Promise<void> {
  const sink = await disk.write(path, mode);
  try {
    for await (const piece of pieces) await sink.write(piece);
    await sink.close();
  } catch (error) {
    await sink.discard();
    throw error;
  }
}
