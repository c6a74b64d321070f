/*
 * Measures how long incoming messages wait while a chat's long history is erased in the
 * background. Boris goes on writing from a second phone as Anna's app deletes the chat, and the
 * page notes when each message reaches its store. Removal has two ends: the chat is gone from view
 * first, and its rows are erased later. Writing stops at the second, after which the stored
 * messages must be exactly those sent meanwhile.
 */
import { setTimeout as sleep } from "node:timers/promises";
import { expect, openHarness } from "../tests/e2e/fixture";
import type * as Deletion from "../tests/e2e/harness/deletion.harness";
import { directChat, newMessenger, storedBodies, write } from "../tests/e2e/steps/messaging";
import { test } from "./fixture";
import { median, report } from "./report";

const DELETED = 100_000;
const BETWEEN_MESSAGES_MS = 300;

test("messages arrive for a chat whose long history is being deleted", async ({
  page,
  newPhone,
  backend,
}) => {
  const boris = await newMessenger(await newPhone(), backend, "Boris");
  const chat = await directChat(boris, await newMessenger(page, backend, "Anna"));
  const anna = await openHarness<typeof Deletion>(page, "deletion");
  await expect.poll(() => anna.evaluate((app) => app.isReady()), { timeout: 60_000 }).toBe(true);
  await anna.evaluate((app, [chat, count]) => app.fillChat(chat, count), [chat, DELETED] as const);
  await write(boris, chat, ["before"]);
  await page.waitForFunction(([app, chat]) => app.conversation(chat)?.unreadCount, [anna, chat] as const);

  // Left to itself, the browser would collect the messages that were made above while the others arrive.
  await page.requestGC();
  const startedAt = performance.now();
  // A handle leaves the result in the page, where `waits` goes on growing and `goneMs` is still a
  // promise. Both are read from it later.
  const removal = await anna.evaluateHandle((app, chat) => app.removeChat(chat), chat);
  let isErased = false;
  const sent: string[] = [];
  // Runs beside the steps below until they set `isErased`. Each text is noted before it is sent,
  // so `sent` keeps the order of writing.
  async function keepWriting() {
    while (!isErased) {
      sent.push(`meanwhile ${sent.length}`);
      await write(boris, chat, sent.slice(-1));
      await sleep(BETWEEN_MESSAGES_MS);
    }
  }
  const writing = keepWriting();
  const goneMs = await removal.evaluate(({ goneMs }) => goneMs);
  // Asked once a second, so the time of erasing can come out about a second too long.
  while (await anna.evaluate((app, chat) => app.isErasing(chat), chat)) await sleep(1000);
  isErased = true;
  const seconds = (performance.now() - startedAt) / 1000;
  // The last message may still be on its way, and `sent` must be final before it is compared.
  await writing;
  // Neither "before" nor the old history may be left, and no message sent during the erasing may
  // be lost.
  await expect.poll(() => storedBodies(anna, chat)).toEqual(sent);
  const waits = await removal.evaluate(({ waits }) => waits);
  // One wait for each message: a missing one would make the figures below look better than they
  // are.
  expect(waits).toHaveLength(sent.length);

  report({ what: `a chat of ${DELETED} messages is gone after`, value: goneMs, unit: "ms", limit: 200 });
  report({ what: "  its rows are erased after", value: seconds, unit: "s" });
  report({ what: `  median wait of ${waits.length} incoming messages`, value: median(waits), unit: "ms" });
  report({ what: "  longest wait", value: Math.max(...waits), unit: "ms", limit: 100 });
});
