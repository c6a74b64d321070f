import { decryptPieces, encryptPieces } from "../fileCipher";
import { isNode } from "../runtime";
import type { Bytes } from "../seal";
import { piecesOf, sourceOf, writeWhole } from "./access";
import { writeDirectly } from "./directWrite";

const COPY_PIECE_BYTES = 2 * 1024 * 1024;

interface Route {
  from: Blob;
  to: string;
}

async function write(path: string, pieces: AsyncIterable<Uint8Array>): Promise<void> {
  if (isNode) return writeWhole(path, pieces);
  await writeDirectly(path, async (writeAt) => {
    let position = 0;
    for await (const piece of pieces) {
      writeAt(piece, position);
      position += piece.length;
    }
  });
}

/** These jobs pass every byte of a file, which may have hundreds of megabytes. */
export const fileJobs = {
  copy: ({ from, to }: Route) => write(to, piecesOf(sourceOf(from), COPY_PIECE_BYTES)),
  encrypt: ({ from, to, key }: Route & { key: CryptoKey }) =>
    encryptPieces(sourceOf(from), key, (pieces) => write(to, pieces)),
  decrypt: ({ from, to, key, iv, hash }: Route & { key: CryptoKey; iv: Bytes; hash: Bytes }) =>
    write(to, decryptPieces(sourceOf(from), key, iv, hash)),
};
