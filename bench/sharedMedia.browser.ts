// The shared media and the gallery of a conversation with 10,000 photos, in the app as it is shipped.
import { loadavg } from "node:os";
import type { Page } from "@playwright/test";
import { expect, openHarness } from "../tests/e2e/fixture";
import type * as FullPhone from "../tests/e2e/harness/fullPhone.harness";
import { button, newPerson, signUp } from "../tests/e2e/steps/account";
import { chatRow, openGroupInfo } from "../tests/e2e/steps/groups";
import { drag, LATE_MS, tapToPaintMs, threadClock, watchRows } from "./app/frames";
import { test } from "./fixture";
import { median, report } from "./report";

/**
 * Photos three hours apart cover 30,000 hours, more than three years, which gives the timeline
 * many months to jump between.
 */
const HISTORY = { title: "Photos", photos: 10_000, hoursApart: 3 };
/**
 * At this speed the drag lasts 12,000 / 1500 = 8 seconds.
 */
const SCROLL = { distance: 12_000, pointsASecond: 1500 };

async function measureScroll(page: Page, where: string, direction: 1 | -1): Promise<void> {
  const clock = await threadClock(page);
  const before = await clock();
  const frames = await watchRows(page.getByTestId("shared-list"), "shared-row", () =>
    drag(page, direction * SCROLL.distance, SCROLL.pointsASecond),
  );
  const busyMs = (await clock()) - before;
  // The share is taken of the frames that were seen: 12 late ones among 480 are 2.5 %.
  const share = (count: number) => (100 * count) / frames.length;
  const what = `grid of 10,000, ${where}`;
  report({
    what: `${what}: late frames`,
    value: share(frames.filter(({ ms }) => ms > LATE_MS).length),
    unit: "%",
    limit: 5,
  });
  report({
    what: `${what}: frames with a gap`,
    value: share(frames.filter(({ blank }) => blank).length),
    unit: "%",
  });
  report({
    what: `${what}: page's thread for each frame due`,
    value: busyMs / ((60 * SCROLL.distance) / SCROLL.pointsASecond),
    unit: "ms",
  });
}

async function measureGallery(page: Page): Promise<void> {
  const times: number[] = [];
  for (let tile = 0; tile < 5; tile++) {
    const target = page.getByTestId("shared-list").getByTestId("shared-tile").nth(tile);
    // Each round opens another tile, so no picture is timed twice. Only an image with a blob
    // address ends the timing; the gallery's empty frame does not.
    times.push(await tapToPaintMs(target, { selector: "[data-testid=gallery-picture] img[src^=blob]" }));
    await button(page, "Close").click();
  }
  report({
    what: "gallery of 10,000: from the tap to the picture, first time",
    value: times[0] ?? 0,
    unit: "ms",
    limit: 200,
  });
  report({
    what: "gallery of 10,000: from the tap to the picture, median",
    value: median(times),
    unit: "ms",
    limit: 200,
  });
}

async function measureJumpToOldest(page: Page): Promise<void> {
  const rail = await page.getByTestId("timeline-rail").evaluate((rail) => rail.getBoundingClientRect());
  const startedAt = performance.now();
  // The tap lands two pixels above the rail's lower edge, still inside it, where the oldest month
  // lies.
  await page.touchscreen.tap(rail.x + rail.width / 2, rail.bottom - 2);
  const scrolled = () => page.getByTestId("shared-list").evaluate((list) => list.scrollTop);
  // The list is asked every 20 ms, so the figure can be late by about one such interval. The
  // threshold lies far beyond the 12,000 points that the drag before it covers.
  await expect.poll(scrolled, { timeout: 60_000, intervals: [20] }).toBeGreaterThan(400_000);
  report({
    what: "grid of 10,000: jump to the oldest month",
    value: performance.now() - startedAt,
    unit: "ms",
  });
}

test("shared media and the gallery", async ({ page, backend }) => {
  await signUp(page, backend, newPerson("Anna"));
  const phone = await openHarness<typeof FullPhone>(page, "fullPhone");
  await page.getByTestId("tabBar").waitFor();
  await phone.evaluate(({ fillPhotos }, history) => fillPhotos(history), HISTORY);

  // The page is loaded afresh after the filling, so the app starts from what has been stored. The
  // harness handle is not usable after this.
  await page.goto("/");
  await chatRow(page, HISTORY.title).click();
  await openGroupInfo(page);
  await button(page, "Show all (10000)").click();
  await page.getByTestId("timeline-rail").waitFor();

  // The order matters. The gallery needs the first tiles in view, and the first scroll must meet a
  // grid that has not been paged in. The jump then leaves the list near its far end, so the last
  // scroll goes the other way.
  await measureGallery(page);
  await measureScroll(page, "paging in", -1);
  await measureJumpToOldest(page);
  await measureScroll(page, "all loaded", 1);
  report({ what: "load of the machine in the last minute", value: loadavg()[0] ?? 0, unit: "" });
});
