// The message list by itself, without the database: how it opens, scrolls and takes older pages.
import { expect, openHarness, test } from "../tests/e2e/fixture";
import type * as MessageListHarness from "../tests/e2e/harness/messageList.harness";
import { reportFrames, threadClock } from "./frames";
import { report } from "./report";

/**
 * The end of a window is exclusive: the first one runs from 99,970 to 100,000, and its last
 * message is number 99,999.
 */
const NEWEST = 100_000;
const PAGE = 30;
const FRAMES = 600;
/** A hard fling: about three screens a second. */
const POINTS_A_FRAME = 40;

test("the message list", async ({ page }) => {
  const harness = await openHarness<typeof MessageListHarness>(page, "messageList");
  await expect(page.getByTestId("message-list")).toBeAttached();
  const threadMs = await threadClock(page);

  // The clock runs inside the page, so the round trip between test and browser is not counted.
  const openMs = await harness.evaluate(
    async (h, [from, to]) => {
      const start = performance.now();
      h.showWindow(from, to);
      // The row must carry the last number, not be faded out, and end within the viewport. The dot
      // after the number keeps a longer number that starts with the same digits from matching.
      const showsLast = (row: Element) =>
        row.textContent?.includes(`№${to - 1}.`) &&
        row.checkVisibility({ opacityProperty: true }) &&
        row.getBoundingClientRect().bottom <= innerHeight;
      // At least one frame passes before the first look, so the result is measured in whole
      // frames.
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
      // This frame is only the starting point: 600 gaps need 601 frame times.
      let last = await new Promise(requestAnimationFrame);
      while (frames.length < count) {
        list.scrollTop -= step;
        // Emptying the list turns several requests within one frame into a single page. The window
        // grows backwards and keeps its newest end: the first request moves its start from 99,970
        // to 99,940.
        if (h.heard.splice(0).includes("older")) h.showWindow(newest - ++pages * pageSize, newest);
        const time = await new Promise(requestAnimationFrame);
        frames.push(time - last);
        last = time;
      }
      return { frames, pages };
    },
    { h: harness, newest: NEWEST, pageSize: PAGE, count: FRAMES, step: POINTS_A_FRAME },
  );
  reportFrames(`message list, back through ${pages} pages`, frames, (await threadMs()) - before);
});
