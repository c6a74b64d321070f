import { decryptPieces, encryptPieces } from "../fileCipher";
import { isNode } from "../runtime";
import type { Bytes } from "../seal";
import { writeWhole } from "./access";
import { writeDirectly } from "./directWrite";
import { mapPieces, release } from "./pieces";

const COPY_PIECE_BYTES = 2 * 1024 * 1024;

interface Route {
  from: Blob;
  to: string;
}

/** Adds the pieces to the end of the file, which need not exist, and uses them up. */
async function append(path: string, pieces: Iterable<Bytes> | AsyncIterable<Bytes>): Promise<void> {
  if (isNode) return writeWhole(path, pieces, "append");
  await writeDirectly(path, async (writeAt, size) => {
    let position = size;
    for await (const piece of pieces) {
      writeAt(piece, position);
      position += piece.length;
      release(piece);
    }
  });
}

/** These jobs pass every byte of a file, which may have hundreds of megabytes. All but `append` write a new one. */
export const fileJobs = {
  append: ({ pieces, to }: { pieces: Bytes[]; to: string }) => append(to, pieces),
  copy: ({ from, to }: Route) =>
    append(
      to,
      mapPieces(from, COPY_PIECE_BYTES, ({ bytes }) => bytes),
    ),
  encrypt: ({ from, to, key }: Route & { key: CryptoKey }) =>
    encryptPieces(from, key, (pieces) => append(to, pieces)),
  decrypt: ({ from, to, key, iv, hash }: Route & { key: CryptoKey; iv: Bytes; hash: Bytes }) =>
    append(to, decryptPieces(from, key, iv, hash)),
};
