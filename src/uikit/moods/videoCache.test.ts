/*
 * Tests the video cache against the fake platform's files and transfers: shared downloads, failed
 * answers, trimming and wiping. Each test starts from a reset platform, with `console.warn`
 * silenced because a failed download logs a warning.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { cacheDir } from "../../platform/files";
import { testPlatform as t } from "../../platform/testing";
import { clearMoodVideoCache, ensureMoodVideo } from "./videoCache";

const FOLDER = `${cacheDir}/mood-videos`;
const PATH = `${FOLDER}/u_p_m.mp4`;
const VIDEO = { status: 200, data: "mp4" };

const ensure = () => ensureMoodVideo("https://files.test/m.mp4", "u", "p_m");

beforeEach(async () => {
  await t.reset();
  vi.spyOn(console, "warn").mockImplementation(() => {});
});
afterEach(() => void vi.restoreAllMocks());

describe("the mood videos", () => {
  it("are downloaded once, however many ask", async () => {
    const server = vi.fn(() => VIDEO);
    t.transfers.answer(server);
    // The first two calls overlap and share one download; the third comes after it has ended and
    // finds the file on disk.
    const files = [...(await Promise.all([ensure(), ensure()])), await ensure()];
    expect(new Set(files)).toEqual(new Set([`file://${PATH}`]));
    expect(server).toHaveBeenCalledOnce();
  });

  it("leave nothing of a partial answer, and are asked for again", async () => {
    t.transfers.answer(() => ({ status: 206, data: "m" }));
    expect([await ensure(), t.files.tree()]).toEqual([null, []]);
    t.transfers.answer(() => VIDEO);
    expect(await ensure()).toBe(`file://${PATH}`);
  });

  it("are cut down to the newest thirty, downloads in progress aside", async () => {
    // The times run from 999 down to 970, which makes `30.mp4` the oldest. The new download brings
    // the videos to 31, one over the limit.
    for (let age = 1; age <= 30; age++) t.files.put(`${FOLDER}/${age}.mp4`, "mp4", 1000 - age);
    t.files.put(`${FOLDER}/other.mp4.part`, "m", 1);
    t.transfers.answer(() => VIDEO);
    await ensure();
    // Trimming is not awaited by the download, hence the poll. What stays is 30 videos and the
    // `.part` file, 31 in all.
    await expect.poll(t.files.tree).not.toContain(`${FOLDER}/30.mp4`);
    expect(t.files.tree()).toHaveLength(31);
  });

  it("do not outlive a wipe by arriving after it", async () => {
    let answer: (() => void) | undefined;
    t.transfers.answer(() => new Promise((resolve) => (answer = () => resolve(VIDEO))));
    const late = ensure();
    // The transfer must have begun before the wipe, or there would be no late answer to test.
    await expect.poll(() => answer).toBeDefined();
    await clearMoodVideoCache();
    answer?.();
    expect([await late, t.files.tree()]).toEqual([null, []]);
  });
});
