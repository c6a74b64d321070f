import { toBase64 } from "../base64";
import { PlatformError } from "../nativeModule";
import { randomBytes } from "../random";
import { sha256 } from "../sha256";
import { mapPieces, type Piece, release } from "./files/pieces";
import { type Bytes, gcmDecrypt, gcmEncrypt, IV_BYTES, TAG_BYTES } from "./seal";

// Other devices open these files, so the format is fixed for good. The plaintext is cut into pieces, at
// least one, each written as AES-256-GCM ciphertext and tag, with no header. A piece's nonce holds its
// number and its additional data says whether it is the last: pieces can be neither moved nor cut off.

const PLAIN_PIECE_BYTES = 1048576;
const SEALED_PIECE_BYTES = PLAIN_PIECE_BYTES + TAG_BYTES;

/** Runs the cipher with the nonce and the additional data that belong to the piece's place. */
function cipherPiece(cipher: typeof gcmEncrypt, key: CryptoKey, iv: Bytes, { bytes, index, isLast }: Piece) {
  const nonce = iv.slice();
  const counter = new DataView(nonce.buffer, IV_BYTES - 4);
  counter.setUint32(0, counter.getUint32(0) ^ index);
  return cipher(key, nonce, bytes, Uint8Array.of(isLast ? 1 : 0));
}

export async function encryptPieces(
  file: Blob,
  key: CryptoKey,
  write: (pieces: AsyncIterable<Bytes>) => Promise<void>,
) {
  const iv = randomBytes(IV_BYTES);
  const digest = sha256.create();
  let size = 0;

  const encrypt = (piece: Piece) =>
    cipherPiece(gcmEncrypt, key, iv, piece).finally(() => release(piece.bytes));

  async function* encrypted() {
    for await (const sealed of mapPieces(file, PLAIN_PIECE_BYTES, encrypt)) {
      digest.update(sealed);
      size += sealed.length;
      yield sealed;
    }
  }

  await write(encrypted());
  return { iv: toBase64(iv), sha256: toBase64(digest.digest()), size };
}

/** The file is read once, so what this yields counts only when it has ended without an error. */
export async function* decryptPieces(file: Blob, key: CryptoKey, iv: Bytes, hash: Bytes) {
  const digest = sha256.create();
  let failure: unknown;

  async function decrypt(piece: Piece) {
    const [outcome] = await Promise.allSettled([cipherPiece(gcmDecrypt, key, iv, piece)]);
    return { sealed: piece.bytes, outcome };
  }

  for await (const { sealed, outcome } of mapPieces(file, SEALED_PIECE_BYTES, decrypt)) {
    digest.update(sealed);
    release(sealed);
    if (outcome.status === "rejected") failure ??= outcome.reason;
    else if (!failure) yield outcome.value;
  }
  // The digest is judged first: a piece that does not open says nothing about the key if the file is another.
  if (toBase64(digest.digest()) !== toBase64(hash)) {
    throw new PlatformError("SHA256_MISMATCH", "SHA256_MISMATCH: this is not the file that was sent");
  }
  if (failure) throw failure;
}
