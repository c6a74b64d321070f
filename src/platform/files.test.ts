/*
 * Runs the file functions and the diagnostics log against the test platform's files, which are
 * reset after each test together with the clock. Files are put there directly where a test needs a
 * certain age or layout, and otherwise written through the functions under test.
 */
import { afterEach, describe, expect, it, vi } from "vitest";
import { DiagLog } from "./diagnosticsFiles";
import * as files from "./files";
import { pickedDir, sweepScratchFiles } from "./internal/files/scratch";
import { testPlatform } from "./testing";

const { documentDir, cacheDir } = files;
const HOUR_MS = 3_600_000;

afterEach(() => {
  testPlatform.reset();
  vi.useRealTimers();
});

describe("paths", () => {
  // The third path merely begins with the same letters as the root /main, so comparing prefixes
  // without the slash would let it through.
  it.each([
    `${documentDir}/../../other/a`,
    "file:///other/Documents/a",
    "/mainly/a",
    "main/Documents/a",
    "/",
  ])("refuse %s, which is not the app's", async (path) => {
    await expect(files.writeText(path, "x")).rejects.toMatchObject({ code: "EINVAL" });
    // The source has to exist, so that the move can fail only because of its target.
    await files.writeText(`${cacheDir}/a`, "x");
    await expect(files.move(`${cacheDir}/a`, path)).rejects.toMatchObject({ code: "EINVAL" });
  });

  it("mean one file with and without a scheme, and are not percent-decoded", async () => {
    await files.writeText(`file://${cacheDir}/../Documents/./a%20b`, "x");
    expect(testPlatform.files.tree()).toEqual(["/main/Documents/a%20b"]);
  });

  it.each([files.stat, files.list, files.unlink, files.readText])(
    "that are missing fail $name",
    async (operation) => {
      await expect(operation(`${cacheDir}/none`)).rejects.toMatchObject({ code: "ENOENT" });
    },
  );
});

it("removes a folder with all that is in it, but not a neighbour with a longer name", async () => {
  testPlatform.files.put(`${cacheDir}/a/b/c`, "x");
  testPlatform.files.put(`${cacheDir}/ab`, "x");
  await files.unlink(`${cacheDir}/a`);
  expect(await files.list(cacheDir)).toMatchObject([{ name: "ab", size: 1, isDir: false }]);
});

it("reads text in chunks that never cut a character", async () => {
  const writer = await files.openTextWriter(`${cacheDir}/archive`);
  await writer.write("aя😀");
  await writer.write("€z");
  await writer.close();
  const chunks: string[] = [];
  // Two bytes at a time split every character here but the first and last. The read that brings
  // only the middle of the emoji yields nothing, so six reads give five chunks.
  for await (const chunk of files.readTextChunks(`${cacheDir}/archive`, 2)) chunks.push(chunk);
  expect(chunks).toEqual(["a", "я", "😀", "€", "z"]);
});

it("replaces a file with a text of many megabytes, and closes only after the last write", async () => {
  const [path, text] = [`${cacheDir}/archive`, "a😀".repeat(1_000_000)];
  await files.writeText(path, "earlier");
  const writer = await files.openTextWriter(path);
  // Deliberately not awaited: close alone has to wait for these five megabytes.
  void writer.write(text);
  await writer.close();
  // Compared to a boolean, so a failure does not print the whole text.
  expect((await files.readText(path)) === text).toBe(true);
});

it("sweeps away only the picked files that are older than a day", async () => {
  testPlatform.files.put(`${pickedDir}/old/a.jpg`, "x", Date.now() - 25 * HOUR_MS);
  testPlatform.files.put(`${pickedDir}/new/b.jpg`, "x", Date.now() - 23 * HOUR_MS);
  await sweepScratchFiles();
  expect((await files.list(pickedDir)).map((entry) => entry.name)).toEqual(["new"]);
});

describe("the diagnostics log", () => {
  const log = DiagLog.get()!;

  it("keeps its lines in order, in a file for each of the last seven days", async () => {
    for (const day of [1, 2, 8]) {
      // Months count from zero, so 2 is March. Late evening local time would show a file named by
      // another time zone's date.
      vi.setSystemTime(new Date(2026, 2, day, 23, 30));
      log.append!(["a", "b"]);
      log.append!(["я"]);
    }
    // Seven bytes are two for each Latin line with its line break and three for the Cyrillic one.
    // The first append on 8 March finds no file for that day and so removes that of 1 March.
    expect(await log.getStatus!()).toEqual({ todayBytes: 7, files: ["2026-03-02.log", "2026-03-08.log"] });
    expect(await files.readText("/main/Logs/2026-03-08.log")).toBe("a\nb\nя\n");
  });

  it("has nothing to share once it was cleared", async () => {
    // Neither call is awaited; share queues behind both and finds the folder gone.
    log.append!(["a"]);
    log.clear!();
    await expect(log.share!()).rejects.toMatchObject({ code: "ENOENT" });
  });
});
