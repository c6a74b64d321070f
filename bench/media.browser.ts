// Sending and receiving media, each beside the bare work that it cannot do without.
import { existsSync, readFileSync } from "node:fs";
import type { BrowserContext, JSHandle, Page } from "@playwright/test";
import { expect, openHarness } from "../tests/e2e/fixture";
import type * as Harness from "../tests/e2e/harness/mediaBench.harness";
import { newPerson, signUp } from "../tests/e2e/steps/account";
import { chatRow } from "../tests/e2e/steps/groups";
import { aPhoto, aVideo, shownPictures } from "../tests/e2e/steps/media";
import { reportFling } from "./app/measures";
import { test } from "./fixture";
import { HOLD_LIMIT_MS } from "./messaging/eventLoop";
import { median, report } from "./report";

type App = JSHandle<typeof Harness>;

const MEMORY_LIMIT_MB = 50;
const MEMORY_SAMPLE_MS = 50;
const PHOTO_RUNS = 5;
const PHOTOS_IN_THREAD = 2000;
const FLING_POINTS = 24_000;

test("media", async ({ page, context, backend }) => {
  const app: App = await openHarness(page, "mediaBench");
  await signUp(page, backend, newPerson("Anna"));
  // The group can only be created once the app in the page reports that it is ready.
  await expect.poll(() => app.evaluate((app) => app.isReady()), { timeout: 60_000 }).toBe(true);
  const chat = await app.evaluate((app) => app.createGroup([]));

  await measureFile(context, app, chat);
  await measureVideo(page, app, chat);
  await measurePhoto(app, chat);
  // This comes last because it navigates the page, after which the harness handle can no longer be
  // used.
  await measureThread(page, app, chat);
});

/**
 * The limit is a multiple of the floor, measured on the same machine: a floor of 1000 ms and
 * `times` of 2 allow 2000 ms. The longest hold has a fixed limit instead, as it does not depend on
 * the size of the work.
 */
function reportBeside(
  what: string,
  { ms, longestHoldMs }: { ms: number; longestHoldMs: number },
  floorMs: number,
  times: number,
) {
  report({
    what: `${what} (floor: ${floorMs.toFixed(0)} ms)`,
    value: ms,
    unit: "ms",
    limit: Math.round(times * floorMs),
  });
  report({
    what: `${what}: longest hold of the page`,
    value: longestHoldMs,
    unit: "ms",
    limit: HOLD_LIMIT_MS,
  });
}

async function measureFile(context: BrowserContext, app: App, chat: string): Promise<void> {
  // Sends a random file and receives it again as the newest message of the chat. The memory is
  // watched from the moment the source exists until both ways are done.
  async function roundTrip(megabytes: number) {
    await app.evaluate((app, megabytes) => app.setRandomSource(megabytes), megabytes);
    const peaks = await watchMemory(context);
    const sent = await app.evaluate((app, chat) => app.sendSource(chat), chat);
    const received = await app.evaluate((app, chat) => app.receiveNewest(chat), chat);
    return { sent, received, peaks: peaks() };
  }
  // One after the other, as both use the same source and chat. The large one comes second, so its
  // file is still the source when the floors below are taken.
  const [small, large] = [await roundTrip(10), await roundTrip(100)];
  const cipher = await app.evaluate((app) => app.floorMs("cipher"));
  const { put, get } = await app.evaluate((app, chat) => app.bareTransferMs(chat), chat);

  reportBeside("sending 100 MB", large.sent, cipher + put, 2);
  reportBeside("receiving 100 MB", large.received, cipher + get, 2);
  for (const side of ["page", "backend"] as const) {
    // The difference leaves out what the process holds anyway. Peaks of 310 MB and 340 MB give 30
    // MB, which is within the limit; a file held whole in memory would add about 90.
    const value = large.peaks[side] - small.peaks[side];
    report({
      what: `${side}: more memory for 100 MB than for 10 MB`,
      value,
      unit: "MB",
      limit: MEMORY_LIMIT_MB,
    });
  }
}

/** Notes the most megabytes that the pages' processes, with their workers, and the backend's have held. */
async function watchMemory(context: BrowserContext) {
  const devtools = await context.browser()?.newBrowserCDPSession();
  if (!devtools) throw new Error("The browser is out of reach.");
  const { processInfo } = await devtools.send("SystemInfo.getProcessInfo");
  // The list of processes is fixed here; a renderer that starts later is not counted.
  const pids = processInfo.filter(({ type }) => type === "renderer").map(({ id }) => id);
  const peaks = { page: 0, backend: 0 };
  function sample() {
    const kilobytes = pids.reduce((sum, pid) => sum + residentKilobytes(pid), 0);
    // Where the memory cannot be read the sum is NaN, and `Math.max` keeps it so, which leaves the
    // page's figure without a number instead of a false zero.
    peaks.page = Math.max(peaks.page, kilobytes / 1000);
    peaks.backend = Math.max(peaks.backend, process.memoryUsage.rss() / 1e6);
  }
  // Sampled at once, so that even work shorter than the interval has a value.
  sample();
  const timer = setInterval(sample, MEMORY_SAMPLE_MS);
  return () => {
    clearInterval(timer);
    return { ...peaks };
  };
}

/** Only Linux tells. Starting `ps` this often would slow the backend, which lives in this process. */
function residentKilobytes(pid: number): number {
  const status = `/proc/${pid}/status`;
  if (process.platform !== "linux") return Number.NaN;
  // Counts anonymous memory only, without mapped files, in kilobytes. A process that has ended in
  // the meantime counts as zero.
  return existsSync(status) ? Number(/RssAnon:\s*(\d+)/.exec(readFileSync(status, "utf8"))?.[1] ?? 0) : 0;
}

async function measureVideo(page: Page, app: App, chat: string): Promise<void> {
  const { buffer } = await aVideo(page, { width: 1920, height: 1080, seconds: 10, bitrate: 12_000_000 });
  // The bytes cross into the page as base64 text, because `evaluate` passes only serialised
  // arguments.
  await app.evaluate((app, base64) => app.setSource(base64), buffer.toString("base64"));
  // The floor is taken from the very source that the app prepares next.
  const floor = await app.evaluate((app) => app.floorMs("video"));
  const prepared = await app.evaluate(
    (app, chat) => app.prepareSource(chat, "video", { mime: "video/mp4", videoTranscode: "compress" }),
    chat,
  );
  reportBeside("preparing 10 s of 1080p video", prepared, floor, 1.3);
}

async function measurePhoto(app: App, chat: string): Promise<void> {
  const { buffer } = aPhoto("large.jpg", { width: 4000, height: 3000 });
  await app.evaluate((app, base64) => app.setSource(base64), buffer.toString("base64"));
  const runs = [];
  while (runs.length < PHOTO_RUNS) {
    // Floor and preparation take turns, so that a machine that slows down during the runs affects
    // both alike.
    const floor = await app.evaluate((app) => app.floorMs("photo"));
    runs.push({
      floor,
      ...(await app.evaluate((app, chat) => app.prepareSource(chat, "photo", { mime: "image/jpeg" }), chat)),
    });
  }
  // The time is a median, but the hold is the worst of all runs, since a user notices even a
  // single one.
  const prepared = {
    ms: median(runs.map(({ ms }) => ms)),
    longestHoldMs: Math.max(...runs.map((run) => run.longestHoldMs)),
  };
  reportBeside("preparing a photo of 12 megapixels", prepared, median(runs.map(({ floor }) => floor)), 2);
}

async function measureThread(page: Page, app: App, chat: string): Promise<void> {
  await app.evaluate((app, [chat, count]) => app.fillWithPhotos(chat, count), [
    chat,
    PHOTOS_IN_THREAD,
  ] as const);
  // Loading the app anew makes it show the photos from its storage, not from what the filling left
  // in memory.
  await page.goto("/");
  await chatRow(page, "Group").click();
  // Waits until the first picture is in the document, so that the fling does not start on an empty
  // list.
  await shownPictures(page).first().waitFor({ state: "attached" });
  await reportFling(
    `thread of ${PHOTOS_IN_THREAD} photos`,
    page.getByTestId("message-list"),
    "message-row",
    FLING_POINTS,
  );
}
