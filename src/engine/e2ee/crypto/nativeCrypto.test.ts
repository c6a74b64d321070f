/*
 * Runs the file encryption against the test platform, with input and output in its cache
 * directory. One test checks that files encrypted at the same time do not collide, and that a
 * wrong file and a wrong key fail with different messages; the other checks the error when no
 * module is registered.
 */
import { afterEach, expect, it } from "vitest";
import { cacheDir, readText, writeText } from "../../../platform/files";
import { testPlatform } from "../../../platform/testing";
import { decryptFile, type EncryptedFile, encryptFile, encryptFileWithKey, sealSmall } from "./nativeCrypto";

const PLAIN = `${cacheDir}/plain`;
const OUT = `${cacheDir}/out`;
const decrypt = ({ path, keyB64, ivB64, sha256B64 }: EncryptedFile) =>
  decryptFile(path, keyB64, ivB64, sha256B64, OUT);

afterEach(() => testPlatform.reset());

it("encrypts into files of their own, and names the check that a damaged one fails", async () => {
  await writeText(PLAIN, "a photo");
  const [video, other] = await Promise.all([encryptFile(PLAIN), encryptFile(PLAIN)]);
  const poster = await encryptFileWithKey(PLAIN, video.keyB64);
  for (const file of [video, other, poster]) {
    await decrypt(file);
    expect(await readText(OUT)).toBe("a photo");
  }
  await expect(decrypt({ ...video, path: other.path })).rejects.toThrow(/^SHA256_MISMATCH$/);
  // The file and its digest still match here, so the failure comes from the key.
  await expect(decrypt({ ...video, keyB64: other.keyB64 })).rejects.toThrow(/^GCM_TAG_INVALID$/);
  await expect(encryptFile(`${cacheDir}/missing`)).rejects.toMatchObject({ code: "ENOENT" });
});

it("rejects when the module is missing", async () => {
  testPlatform.native.set("MediaCrypto", null);
  await expect(sealSmall("", "")).rejects.toThrow("MediaCrypto нативный модуль недоступен");
});
