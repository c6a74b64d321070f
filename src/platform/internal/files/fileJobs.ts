import { decryptPieces, encryptPieces } from "../fileCipher";
import { isNode } from "../runtime";
import type { Bytes } from "../seal";
import { writeDirectly } from "./directWrite";
import { appendInMemory } from "./memoryDisk";
import { isInMemory } from "./memoryTrial";
import { piecesOf } from "./pieces";

const COPY_PIECE_BYTES = 2 * 1024 * 1024;

interface Route {
  from: Blob;
  to: string;
}

/** Adds the pieces to the end of the file, which need not exist. */
async function append(path: string, pieces: Iterable<Bytes> | AsyncIterable<Bytes>): Promise<void> {
  if (isNode) return appendInMemory(path, pieces);
  await writeDirectly(path, async (writeAt, size) => {
    let position = size;
    for await (const piece of pieces) {
      writeAt(piece, position);
      position += piece.length;
    }
  });
}

/** All that is written passes through these jobs. All but `append` write a new file. */
export const fileJobs = {
  /** Hands the buffer back, for the next bytes. */
  append: ({ bytes, to }: { bytes: Bytes; to: string }) => append(to, [bytes]).then(() => bytes.buffer),
  copy: ({ from, to }: Route) => append(to, piecesOf(from, COPY_PIECE_BYTES)),
  encrypt: ({ from, to, key }: Route & { key: CryptoKey }) =>
    encryptPieces(from, key, (pieces) => append(to, pieces)),
  decrypt: ({ from, to, key, iv, hash }: Route & { key: CryptoKey; iv: Bytes; hash: Bytes }) =>
    append(to, decryptPieces(from, key, iv, hash)),
  isInMemory,
};
