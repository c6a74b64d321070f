// The message list by itself, without the database: how it opens, scrolls and takes older pages.
import type { Page } from "@playwright/test";
import { expect, openHarness, test } from "../tests/e2e/fixture";
import type * as MessageListHarness from "../tests/e2e/harness/messageList.harness";
import { median, report } from "./report";

const NEWEST = 100_000;
const PAGE = 30;
const FRAMES = 600;
/** A hard fling: about three screens a second. */
const POINTS_A_FRAME = 40;
/** A frame and a half: one was dropped. */
const LATE_MS = 25;

/** The processor time of the page's main thread, which unlike the clock does not count a busy machine. */
async function threadClock(page: Page): Promise<() => Promise<number>> {
  const devtools = await page.context().newCDPSession(page);
  await devtools.send("Performance.enable");
  return async () => {
    const { metrics } = await devtools.send("Performance.getMetrics");
    return 1000 * (metrics.find(({ name }) => name === "ThreadTime")?.value ?? Number.NaN);
  };
}

test("the message list", async ({ page }) => {
  const harness = await openHarness<typeof MessageListHarness>(page, "messageList");
  await expect(page.getByTestId("message-list")).toBeAttached();
  const threadMs = await threadClock(page);

  const openMs = await harness.evaluate(
    async (h, [from, to]) => {
      const start = performance.now();
      h.showWindow(from, to);
      const showsLast = (row: Element) =>
        row.textContent?.includes(`№${to - 1}.`) &&
        row.checkVisibility({ opacityProperty: true }) &&
        row.getBoundingClientRect().bottom <= innerHeight;
      do await new Promise(requestAnimationFrame);
      while (![...document.querySelectorAll("[data-testid=message-row]")].some(showsLast));
      return performance.now() - start;
    },
    [NEWEST - PAGE, NEWEST] as const,
  );
  report({
    what: "message list: from a window to its last message on screen",
    value: openMs,
    unit: "ms",
    limit: 200,
  });

  // The wheel wakes the rows' hints, which then fade with every frame of the scroll.
  await page.mouse.move(200, 400);
  await page.mouse.wheel(0, -200);
  const before = await threadMs();
  const { frames, pages } = await page.getByTestId("message-list").evaluate(
    async (list, { h, newest, pageSize, count, step }) => {
      const frames: number[] = [];
      let pages = 1;
      let last = await new Promise(requestAnimationFrame);
      while (frames.length < count) {
        list.scrollTop -= step;
        if (h.heard.splice(0).includes("older")) h.showWindow(newest - ++pages * pageSize, newest);
        const time = await new Promise(requestAnimationFrame);
        frames.push(time - last);
        last = time;
      }
      return { frames, pages };
    },
    { h: harness, newest: NEWEST, pageSize: PAGE, count: FRAMES, step: POINTS_A_FRAME },
  );
  const workMs = ((await threadMs()) - before) / FRAMES;
  const late = frames.filter((ms) => ms > LATE_MS).length;
  report({
    what: `message list: median frame, scrolling back through ${pages} pages`,
    value: median(frames),
    unit: "ms",
    limit: 17,
  });
  report({ what: "message list: late frames", value: (100 * late) / FRAMES, unit: "%", limit: 5 });
  report({ what: "message list: processor time a frame", value: workMs, unit: "ms", limit: 16 });
});
