/*
 * Measures live messages and a catch-up between two browser profiles, and where the time of the
 * catch-up goes. The live part alternates between the two in their direct chat; the backlog is
 * then split evenly between that chat and a group while the reader is offline. Task tracing and
 * the event loop watch start after the backlog is written, so they cover the catch-up alone. The
 * stored texts are compared at the end.
 */
import { expect } from "../tests/e2e/fixture";
import { directChat, newMessenger, storedBodies, userIdOf } from "../tests/e2e/steps/messaging";
import { test } from "./fixture";
import { converse, untilUnread } from "./messaging/conversation";
import { HOLD_LIMIT_MS, type Holds } from "./messaging/eventLoop";
import { BACKLOG, reportRate, reportSeconds, sampleTexts, secondsOf } from "./messaging/figures";
import { traceTasks } from "./messaging/threadTime";
import { report } from "./report";

const LIVE_MESSAGES = 300;

// Most of the time goes into writing the backlog.
test.setTimeout(1_800_000);

test("messaging between two profiles on disk, behind the list of chats", async ({
  page: borisPage,
  newPhone,
  backend,
}) => {
  const annaPage = await newPhone();
  const anna = await newMessenger(annaPage, backend, "Anna");
  const boris = await newMessenger(borisPage, backend, "Boris");
  const direct = await directChat(anna, boris);
  const group = await anna.evaluate((app, id) => app.createGroup([id]), await userIdOf(boris));

  const live = sampleTexts(LIVE_MESSAGES);
  const liveSeconds = await secondsOf(() => converse([anna, boris], direct, live));
  reportRate("Chromium, direct messages", LIVE_MESSAGES, liveSeconds);

  await boris.evaluate((app) => app.setOnline(false));
  // Both chats get the same 5,000 texts, which makes 10,000 messages together.
  const half = sampleTexts(BACKLOG / 2);
  await anna.evaluate((app, [chats, bodies]) => Promise.all(chats.map((chat) => app.pourOut(chat, bodies))), [
    [direct, group],
    half,
  ] as const);
  // The sender's page is closed before the tracing starts, so it does not compete with the reader
  // for the processor.
  await annaPage.context().close();

  const stopTracing = await traceTasks(borisPage);
  const stopWatching = await boris.evaluateHandle((app) => app.watchEventLoop());
  const seconds = await secondsOf(async () => {
    await boris.evaluate((app) => app.setOnline(true));
    // The 300 live messages went in rows of 10 by turns, so 15 rows, or 150 messages, reached this
    // reader. With the backlog the wait is for 10,150.
    await untilUnread(boris, [direct, group], LIVE_MESSAGES / 2 + BACKLOG);
    await boris.evaluate((app) => app.flushAcks());
  });
  const holds = await stopWatching.evaluate((stop) => stop());
  reportSeconds(`Chromium, catching up on ${BACKLOG}, half of them direct`, seconds);
  reportThreads(holds, await stopTracing());

  // The direct chat holds both sides of the live talk, the reader's own messages included.
  expect(await storedBodies(boris, direct)).toEqual([...live, ...half]);
  expect(await storedBodies(boris, group)).toEqual(half);
});

function reportThreads({ longestMs, overLimit }: Holds, tasks: Map<string, number[]>): void {
  // The trace groups tasks by thread name, so threads that share a name are added up here. A name
  // that does not occur counts as no tasks.
  const ofPage = tasks.get("CrRendererMain") ?? [];
  const ofDatabase = tasks.get("DedicatedWorker thread") ?? [];
  const seconds = (times: number[]) => times.reduce((sum, ms) => sum + ms, 0) / 1000;
  // There is no start value, so a trace without a single task of the page throws instead of
  // reporting zero.
  const longestTaskMs = ofPage.reduce((longest, ms) => Math.max(longest, ms));
  const limit = HOLD_LIMIT_MS;
  report({ what: "  processor time of the page", value: seconds(ofPage), unit: "s" });
  report({ what: "  processor time of the database's worker", value: seconds(ofDatabase), unit: "s" });
  report({ what: "  processor time of the page's longest task", value: longestTaskMs, unit: "ms", limit });
  report({ what: "  longest hold of the event loop, by the clock", value: longestMs, unit: "ms", limit });
  report({ what: `  holds of more than ${limit} ms, by the clock`, value: overLimit, unit: "times" });
}
