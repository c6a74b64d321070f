/*
 * Checks that a picked document is copied under a usable name into a folder of its own, and that a
 * failed copy comes back as a result.
 */
import { expect, it } from "vitest";
import { keepLocalCopy } from "./documents";
import { cacheDir, mkdir, readText, writeText } from "./files";

async function copyOf(content: string, fileName: string): Promise<string> {
  await mkdir(cacheDir);
  await writeText(`${cacheDir}/incoming`, content);
  const copy = await keepLocalCopy({ uri: `file://${cacheDir}/incoming`, fileName });
  if (copy.status === "error") throw new Error(copy.copyError);
  return copy.localUri;
}

it("two files of one name both survive", async () => {
  // The copies run one after the other, because both pass through the same incoming file.
  const copies = [await copyOf("first", "scan.pdf"), await copyOf("second", "scan.pdf")];
  expect(await Promise.all(copies.map(readText))).toEqual(["first", "second"]);
});

it.each([
  ["Отчёт 1.pdf", "Отчёт 1.pdf"],
  ["../../Documents/chat.db", "chat.db"],
  ["..\\up\u0000.txt", "up_.txt"],
  ["..", "file"],
  [`${"я".repeat(300)}.pdf`, `${"я".repeat(39)}…${"я".repeat(16)}.pdf`],
])("the name %j stays inside the copy's folder", async (fileName, kept) => {
  // Skips the two folders below the cache; a name that still held a slash would leave something in
  // deeper.
  const [, , name, ...deeper] = (await copyOf("x", fileName)).split(`${cacheDir}/`)[1]?.split("/") ?? [];
  expect([name, ...deeper]).toEqual([kept]);
});

it("a missing source is a result, not a rejection", async () => {
  expect(await keepLocalCopy({ uri: `${cacheDir}/gone`, fileName: "a" })).toMatchObject({ status: "error" });
});
