import { toBase64 } from "../base64";
import { PlatformError } from "../nativeModule";
import { randomBytes } from "../random";
import { sha256 } from "../sha256";
import { piecesOf } from "./files/access";
import type { FileSource } from "./files/disk";
import { type Bytes, gcmDecrypt, gcmEncrypt, IV_BYTES, TAG_BYTES } from "./seal";

// Other devices open these files, so the format is fixed for good. The plaintext is cut into pieces, at
// least one, each written as AES-256-GCM ciphertext and tag, with no header. A piece's nonce holds its
// number and its additional data says whether it is the last: pieces can be neither moved nor cut off.

const PLAIN_PIECE_BYTES = 1048576;
const SEALED_PIECE_BYTES = PLAIN_PIECE_BYTES + TAG_BYTES;

/** Each piece of the source with the nonce and the additional data that belong to its place. */
async function* placedPieces(source: FileSource, pieceBytes: number, iv: Bytes) {
  let index = 0;
  for await (const piece of piecesOf(source, pieceBytes)) {
    const nonce = iv.slice();
    const counter = new DataView(nonce.buffer, IV_BYTES - 4);
    counter.setUint32(0, counter.getUint32(0) ^ index);
    index += 1;
    const isLast = index * pieceBytes >= source.size;
    yield { piece, nonce, additionalData: Uint8Array.of(isLast ? 1 : 0) };
  }
}

export async function encryptPieces(
  source: FileSource,
  key: CryptoKey,
  write: (pieces: AsyncIterable<Bytes>) => Promise<void>,
) {
  const iv = randomBytes(IV_BYTES);
  const digest = sha256.create();
  let size = 0;

  async function* encrypted() {
    for await (const { piece, nonce, additionalData } of placedPieces(source, PLAIN_PIECE_BYTES, iv)) {
      const sealed = await gcmEncrypt(key, nonce, piece, additionalData);
      digest.update(sealed);
      size += sealed.length;
      yield sealed;
    }
  }

  await write(encrypted());
  return { iv: toBase64(iv), sha256: toBase64(digest.digest()), size };
}

export async function* decryptPieces(source: FileSource, key: CryptoKey, iv: Bytes, hash: Bytes) {
  const digest = sha256.create();
  for await (const piece of piecesOf(source, SEALED_PIECE_BYTES)) digest.update(piece);
  if (toBase64(digest.digest()) !== toBase64(hash)) {
    throw new PlatformError("SHA256_MISMATCH", "SHA256_MISMATCH: this is not the file that was sent");
  }

  for await (const { piece, nonce, additionalData } of placedPieces(source, SEALED_PIECE_BYTES, iv)) {
    yield await gcmDecrypt(key, nonce, piece, additionalData);
  }
}
