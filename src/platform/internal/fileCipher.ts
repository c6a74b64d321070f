import { toBase64 } from "../base64";
import { PlatformError } from "../nativeModule";
import { randomBytes } from "../random";
import { sha256 } from "../sha256";
import { piecesOf, release } from "./files/pieces";
import { type Bytes, gcmDecrypt, gcmEncrypt, IV_BYTES, TAG_BYTES } from "./seal";

// Other devices open these files, so the format is fixed for good. The plaintext is cut into pieces, at
// least one, each written as AES-256-GCM ciphertext and tag, with no header. A piece's nonce holds its
// number and its additional data says whether it is the last: pieces can be neither moved nor cut off.

const PLAIN_PIECE_BYTES = 1048576;
const SEALED_PIECE_BYTES = PLAIN_PIECE_BYTES + TAG_BYTES;

/** Each piece of the file with the nonce and the additional data that belong to its place. */
async function* placedPieces(file: Blob, pieceBytes: number, iv: Bytes) {
  let index = 0;
  for await (const piece of piecesOf(file, pieceBytes)) {
    const nonce = iv.slice();
    const counter = new DataView(nonce.buffer, IV_BYTES - 4);
    counter.setUint32(0, counter.getUint32(0) ^ index);
    index += 1;
    const isLast = index * pieceBytes >= file.size;
    yield { piece, nonce, additionalData: Uint8Array.of(isLast ? 1 : 0) };
  }
}

export async function encryptPieces(
  file: Blob,
  key: CryptoKey,
  write: (pieces: AsyncIterable<Bytes>) => Promise<void>,
) {
  const iv = randomBytes(IV_BYTES);
  const digest = sha256.create();
  let size = 0;

  async function* encrypted() {
    let sealed = new Uint8Array();
    for await (const { piece, nonce, additionalData } of placedPieces(file, PLAIN_PIECE_BYTES, iv)) {
      // The cipher runs on another thread, while this one hashes the piece before.
      const sealing = gcmEncrypt(key, nonce, piece, additionalData);
      digest.update(sealed);
      release(sealed);
      sealed = await sealing;
      size += sealed.length;
      yield sealed;
    }
    digest.update(sealed);
  }

  await write(encrypted());
  return { iv: toBase64(iv), sha256: toBase64(digest.digest()), size };
}

/** The file is read once, so what this yields counts only when it has ended without an error. */
export async function* decryptPieces(file: Blob, key: CryptoKey, iv: Bytes, hash: Bytes) {
  const digest = sha256.create();
  let failure: unknown;
  for await (const { piece, nonce, additionalData } of placedPieces(file, SEALED_PIECE_BYTES, iv)) {
    const opening = failure ? undefined : gcmDecrypt(key, nonce, piece, additionalData);
    digest.update(piece);
    const plain = await opening?.catch((error: unknown) => {
      failure = error;
    });
    if (!plain) continue;
    yield plain;
    release(plain);
  }
  // The digest is judged first: a piece that does not open says nothing about the key if the file is another.
  if (toBase64(digest.digest()) !== toBase64(hash)) {
    throw new PlatformError("SHA256_MISMATCH", "SHA256_MISMATCH: this is not the file that was sent");
  }
  if (failure) throw failure;
}
