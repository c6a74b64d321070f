/*
 * Checks the media encryption against Node's own crypto, so the format is proved by a second
 * implementation and not just by the module undoing its own work. A file test puts random
 * plaintext among the test platform's files, has it encrypted, reads the result back and either
 * opens it piece by piece or damages it before decrypting. The three paths are shared by the file
 * tests, so the platform is reset after each test.
 */
import { createDecipheriv, createHash, createHmac, randomBytes } from "node:crypto";
import { afterEach, describe, expect, it } from "vitest";
import { cacheDir, exists, readBytes } from "./files";
import { MediaCrypto } from "./mediaCrypto";
import { testPlatform } from "./testing";

const media = MediaCrypto.get()!;
const PIECE = 1048576;
/**
 * Each sealed piece is longer than its plaintext by a GCM tag of 16 bytes.
 */
const SEALED_PIECE = PIECE + 16;
const [plainPath, sealedPath, outPath] = [`${cacheDir}/plain`, `${cacheDir}/sealed`, `${cacheDir}/out`];

const base64 = (bytes: Uint8Array) => Buffer.from(bytes).toString("base64");
const digestOf = (bytes: Uint8Array) => createHash("sha256").update(bytes).digest("base64");

/**
 * The tag is expected in the last 16 bytes. `final` throws unless key, nonce, additional data and
 * ciphertext all fit it, so a returned buffer has been authenticated.
 */
function gcmOpen(key: string, nonce: Buffer, sealed: Buffer, additionalData: number[] = []): Buffer {
  const decipher = createDecipheriv("aes-256-gcm", Buffer.from(key, "base64"), nonce);
  decipher.setAAD(Buffer.from(additionalData)).setAuthTag(sealed.subarray(-16));
  return Buffer.concat([decipher.update(sealed.subarray(0, -16)), decipher.final()]);
}

async function encrypt(size: number) {
  const plain = randomBytes(size);
  testPlatform.files.put(plainPath, plain);
  const result = await media.encryptFile(plainPath, sealedPath);
  return { ...result, plain, sealed: Buffer.from(await readBytes(sealedPath)) };
}

afterEach(testPlatform.reset);

describe("an encrypted file", () => {
  // The edges of the division: an empty file still gets one piece, which is just a tag, a full
  // piece is not followed by an empty one, and one byte more starts a new piece.
  it.each([
    [0, 1],
    [PIECE, 1],
    [2 * PIECE + 1, 3],
  ])("of %i bytes has %i pieces, in the format that other devices read", async (size, pieces) => {
    const { key, iv, sha256, plain, sealed, ...rest } = await encrypt(size);
    // For 2097153 bytes in 3 pieces the sealed size is 2097153 + 48 = 2097201.
    expect([rest.size, sealed.length, sha256]).toEqual([size + 16 * pieces, rest.size, digestOf(sealed)]);

    const opened = Array.from({ length: pieces }, (_, index) => {
      const nonce = Buffer.from(iv, "base64");
      // A piece's nonce is the iv with the piece's index XORed into its last four bytes,
      // big-endian. Piece 0 thus uses the iv unchanged.
      nonce.writeInt32BE(nonce.readInt32BE(8) ^ index, 8);
      const piece = sealed.subarray(index * SEALED_PIECE, (index + 1) * SEALED_PIECE);
      // The additional data is 1 for the last piece and 0 for the others, which ties the end of
      // the file to a tag.
      return gcmOpen(key, nonce, piece, [index === pieces - 1 ? 1 : 0]);
    });
    expect(plain.equals(Buffer.concat(opened))).toBe(true);

    await media.decryptFile(sealedPath, key, iv, sha256, outPath);
    expect(plain.equals(await readBytes(outPath))).toBe(true);
  });

  const piece = (sealed: Buffer, index: number) =>
    sealed.subarray(index * SEALED_PIECE, (index + 1) * SEALED_PIECE);

  it.each([
    ["cut off at the end of a piece", [0, 1]],
    ["with two pieces swapped", [1, 0, 2]],
    ["emptied", []],
  ])("%s fails, even with a digest to match, and leaves no plaintext", async (_, order) => {
    const { key, iv, sha256, sealed } = await encrypt(2 * PIECE + 1);
    // With [0, 1] the one-byte third piece is gone, and piece 1, sealed as a middle piece, now
    // stands last.
    const forged = Buffer.concat(order.map((index) => piece(sealed, index)));
    testPlatform.files.put(sealedPath, forged);
    const decrypt = (digest: string) => media.decryptFile(sealedPath, key, iv, digest, outPath);
    // The tags are wrong here too, yet the digest decides the error.
    await expect(decrypt(sha256)).rejects.toMatchObject({ code: "SHA256_MISMATCH" });
    await expect(decrypt(digestOf(forged))).rejects.toMatchObject({ code: "GCM_TAG_INVALID" });
    expect(await exists(outPath)).toBe(false);
  });
});

it("seals small data as iv, ciphertext and tag, for its key alone", async () => {
  const [key, plain] = [base64(randomBytes(32)), base64(randomBytes(5))];
  const sealed = await media.sealSmall(key, plain);
  const bytes = Buffer.from(sealed, "base64");
  expect(base64(gcmOpen(key, bytes.subarray(0, 12), bytes.subarray(12)))).toBe(plain);
  expect(await media.openSmall(key, sealed)).toBe(plain);
  // Sealing the same text twice must differ, as a repeated nonce under one key breaks GCM.
  expect(await media.sealSmall(key, plain)).not.toBe(sealed);
  await expect(media.openSmall(base64(randomBytes(32)), sealed)).rejects.toMatchObject({
    code: "GCM_TAG_INVALID",
  });
});

it.each([0, 32, 100])("makes an HMAC with a key of %i bytes", async (length) => {
  const [key, data] = [randomBytes(length), randomBytes(10)];
  expect(await media.hmacSha256(base64(key), base64(data))).toBe(
    createHmac("sha256", key).update(data).digest("base64"),
  );
});
