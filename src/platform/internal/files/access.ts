import { isNode } from "../runtime";
import { memoryDisk } from "./memoryDisk";
import { opfsDisk } from "./opfsDisk";

export const disk = isNode ? memoryDisk : opfsDisk;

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
