import type { Bytes } from "../seal";

declare global {
  interface ArrayBuffer {
    transfer?(length: number): ArrayBuffer;
  }
}

/** Reading and ciphering happen on other threads, which this many pieces keep busy while this one hashes and writes. */
const PIECES_AHEAD = 3;

export interface Piece {
  bytes: Bytes;
  index: number;
  isLast: boolean;
}

/** Yields what `work` makes of each piece of the file, in order. An empty file has one empty piece. */
export async function* mapPieces<T>(
  file: Blob,
  pieceBytes: number,
  work: (piece: Piece) => T | Promise<T>,
): AsyncGenerator<T> {
  const count = Math.max(1, Math.ceil(file.size / pieceBytes));

  async function make(index: number): Promise<T> {
    const bytes = new Uint8Array(
      await file.slice(index * pieceBytes, (index + 1) * pieceBytes).arrayBuffer(),
    );
    return work({ bytes, index, isLast: index === count - 1 });
  }

  // Settled, so that a piece which fails before its turn is no unhandled rejection.
  const ahead: Promise<[PromiseSettledResult<T>]>[] = [];
  for (let index = 0; index < count + PIECES_AHEAD; index++) {
    if (index < count) ahead.push(Promise.allSettled([make(index)]));
    const [due] = (index >= PIECES_AHEAD && (await ahead.shift())) || [];
    if (due?.status === "rejected") throw due.reason;
    if (due) yield due.value;
  }
}

/** Gives the memory back at once. The collector would let tens of megabytes pile up first. */
export function release(bytes: Bytes): void {
  bytes.buffer.transfer?.(0);
}
