// BACKUP_SHARE=0.1 runs it on a tenth of the messages.
import { setTimeout as sleep } from "node:timers/promises";
import type { Page } from "@playwright/test";
import { expect, openHarness } from "../tests/e2e/fixture";
import type * as Backup from "../tests/e2e/harness/backup.harness";
import { directChat, newMessenger, write } from "../tests/e2e/steps/messaging";
import { test } from "./fixture";
import { report } from "./report";

const SHARE = Number(process.env.BACKUP_SHARE ?? 1);
/**
 * The share scales both counts: 0.1 gives 5,000 messages to restore and 20,000 to back up.
 */
const RESTORED = 50_000 * SHARE;
const BACKED_UP = 200_000 * SHARE;
const MEGABYTE = 1024 * 1024;
const SAMPLE_EVERY_MS = 100;

type Run = Awaited<ReturnType<typeof Backup.restore>>;

/**
 * The stages are indented under their run's total.
 */
function reportTime(what: string, { ms, stages }: Run): void {
  report({ what, value: ms / 1000, unit: "s" });
  for (const { stage, ms } of stages) report({ what: `    ${stage}`, value: ms / 1000, unit: "s" });
}

/** Reports how far the memory rises above its start, and the longest hold. The backend runs in this process. */
async function watched<Result extends Run>(name: string, page: Page, work: () => Promise<Result>) {
  const session = await page.context().newCDPSession(page);
  // Old garbage would raise the first sample and so hide a part of the growth.
  await session.send("HeapProfiler.collectGarbage");
  const sample = async () => ({
    heap: (await session.send("Runtime.getHeapUsage")).usedSize,
    backend: process.memoryUsage.rss(),
  });
  // This first sample is the base of the growth, so it must be complete before the work begins.
  const samples = [await sample()];
  const running = work();
  // The sleep gives undefined and the finished work gives its run, so the loop ends with the work.
  // If the work fails, the race throws and the test ends here.
  while (!(await Promise.race([running, sleep(SAMPLE_EVERY_MS)]))) samples.push(await sample());

  for (const [part, what] of [
    ["heap", "the page's heap"],
    ["backend", "the backend's process"],
  ] as const) {
    const sizes = samples.map((one) => one[part]);
    // Highest sample less the first: 80 MB at the start and 150 MB at the peak give 70.
    const value = (Math.max(...sizes) - (sizes[0] ?? 0)) / MEGABYTE;
    report({ what: `${name}: growth of ${what}`, value, unit: "MB", limit: 100 });
  }
  const run = await running;
  report({ what: `${name}: longest hold of the event loop`, value: run.heldMs, unit: "ms", limit: 100 });
  return run;
}

test("backup and restore", async ({ page, newPhone, backend }) => {
  const boris = await newMessenger(await newPhone(), backend, "Boris");
  const chat = await directChat(boris, await newMessenger(page, backend, "Anna"));
  const anna = await openHarness<typeof Backup>(page, "backup");
  await expect.poll(() => anna.evaluate((app) => app.isReady()), { timeout: 60_000 }).toBe(true);

  await anna.evaluate((app, count) => app.addMessages(count), RESTORED);
  await anna.evaluate((app) => app.backUp());
  // Comes after the backup, because it empties the database when it is done. The restore below
  // therefore starts without messages, and its rows come from the backup alone.
  const bareMs = await anna.evaluate((app) => app.insertBare());
  // Not awaited yet, so that Boris can write while the restore is still running.
  const restoring = watched(`restore of ${RESTORED}`, page, () => anna.evaluate((app) => app.restore()));
  // A zero turns the time limit off, as the stages before the import may take long.
  await page.waitForFunction((app) => app.restoring.isImporting, anna, { timeout: 0 });
  const sentAt = performance.now();
  // Sent only once rows are being imported. The clock runs from before the sending until Anna's
  // chat shows the text as its preview.
  await write(boris, chat, ["meanwhile"]);
  await page.waitForFunction(([app, chat]) => app.previewOf(chat) === "meanwhile", [anna, chat] as const);
  const value = performance.now() - sentAt;
  report({ what: "a message that is sent during the restore shows after", value, unit: "ms", limit: 2000 });
  const restore = await restoring;
  reportTime(`restore of ${RESTORED}`, restore);
  // The same messages were inserted without any of the restore's other work, so the ratio shows
  // what that work adds.
  report({
    what: "  against bare inserts, 500 to a transaction",
    value: restore.ms / bareMs,
    unit: "x",
    limit: 1.25,
  });

  // The restored messages are still there, so only the difference is added: 150,000 at full share.
  await anna.evaluate((app, count) => app.addMessages(count), BACKED_UP - RESTORED);
  const backup = await watched(`backup of ${BACKED_UP}`, page, () => anna.evaluate((app) => app.backUp()));
  // Needs the size of the backup just made, so that the bare run encrypts about as much.
  const floor = await anna.evaluate((app, bytes) => app.readAndEncrypt(bytes), backup.bytes);
  const size = `${Math.round(backup.bytes / MEGABYTE)} MB`;
  reportTime(`backup of ${BACKED_UP}, ${size}`, backup);
  reportTime("reading the pages and encrypting alone", floor);
  report({
    what: "  against reading the pages and encrypting",
    value: backup.ms / floor.ms,
    unit: "x",
    limit: 1.5,
  });
});
