// Places and live location, in the app as it is shipped.
import type { Page } from "@playwright/test";
import { expect, openHarness, test } from "../tests/e2e/fixture";
import type * as Harness from "../tests/e2e/harness/placesBench.harness";
import { twoInChat } from "../tests/e2e/steps/media";
import {
  advanceClock,
  expectMapDrawn,
  leaveMap,
  liveBar,
  marker,
  moveTo,
  placeBubbles,
  shareLive,
} from "../tests/e2e/steps/places";
import { message, sendMessage } from "../tests/e2e/steps/thread";
import { tapToPaintMs } from "./app/frames";
import { reportFling } from "./app/measures";
import { median, report } from "./report";

const ROUNDS = 5;
/**
 * Each index moves the place a tenth of a degree north and east. Index 49 gives 52.9 and 13.9, and
 * the test finds that bubble by the text "52.90000".
 */
const placeAt = (index: number) => ({ lat: 48 + index / 10, lon: 9 + index / 10 });
const PLACES = Array.from({ length: 50 }, (_, index) => placeAt(index));
const DRAWN_MAP = { selector: "[data-testid=map][aria-busy=false]" };

/** Runs in the page: the time of the first frame in which the marker stands elsewhere. */
async function movedAt(): Promise<number> {
  const left = () => document.querySelector("[data-testid=map-marker]")?.getBoundingClientRect().left;
  // Only the left edge is compared, so a marker that moved straight up or down would keep this
  // waiting. A marker that is absent at the start counts as moved once it appears.
  for (const before = left(); left() === before; ) await new Promise(requestAnimationFrame);
  return Date.now();
}

/** A picture is made only once its bubble has been near the screen. */
async function makeAllPictures(page: Page): Promise<void> {
  const list = page.getByTestId("message-list");
  // The list goes up first and then back down, 25 steps of 500 pixels each way, so it ends near
  // the newest message.
  for (const step of [-500, 500]) {
    for (let screen = 0; screen < PLACES.length / 2; screen++) {
      await list.evaluate((list, top) => list.scrollBy({ top }), step);
      await page.waitForTimeout(100);
      // The next step waits until no bubble in the page lacks its picture, which keeps the drawing
      // of pictures out of the later measurements.
      await expect(placeBubbles(page).filter({ hasNot: page.getByTestId("map-picture") })).toHaveCount(0, {
        timeout: 60_000,
      });
    }
  }
}

test("a chat of places", async ({ page, newPhone, backend }) => {
  const harness = await openHarness<typeof Harness>(page, "placesBench");
  const peer = await newPhone();
  await twoInChat(page, peer, backend);
  // It would draw fifty pictures of its own.
  await peer.close();
  // A direct chat is stored with its first message.
  await sendMessage(page, "Where we have been:");
  await message(page, "Where we have been:").waitFor();
  await harness.evaluate(({ sendPlaces }, places) => sendPlaces(places), PLACES);
  await makeAllPictures(page);

  const [opening, bare]: [number[], number[]] = [[], []];
  // The app's map and the bare one take turns on the same place, so both medians come from the
  // same stretch of load.
  for (let round = 0; round < ROUNDS; round++) {
    opening.push(await tapToPaintMs(placeBubbles(page).filter({ hasText: "52.90000" }), DRAWN_MAP));
    await leaveMap(page);
    bare.push(await harness.evaluate(({ bareMapMs }, place) => bareMapMs(place), placeAt(49)));
  }
  report({ what: "a bare map, drawn", value: median(bare), unit: "ms" });
  report({
    what: "from the press on a place to its drawn map",
    value: median(opening),
    unit: "ms",
    limit: Math.round(1.5 * median(bare)),
  });
  await reportFling("a chat of 50 places", page.getByTestId("message-list"), "message-row", 8000);
});

test("a live position", async ({ page: sharer, newPhone, backend }) => {
  const viewer = await newPhone();
  await moveTo(viewer, 52.4, 13.06);
  await twoInChat(sharer, viewer, backend);
  await shareLive(sharer);
  await liveBar(viewer).getByRole("button").first().click();
  await marker(viewer, "Anna").waitFor();
  // The viewer's map is open and drawn before the first round, so the rounds time a moving marker
  // and not the loading of the map.
  await expectMapDrawn(viewer);

  const delays: number[] = [];
  for (let round = 1; round <= ROUNDS; round++) {
    await advanceClock(sharer, 20_000);
    // The watcher and the wait for the response are both set up before the position changes; a
    // quick update could otherwise slip past them.
    const [shownAt, post] = await Promise.all([
      viewer.evaluate(movedAt),
      sharer.waitForResponse("**/liveLocation.update"),
      moveTo(sharer, 52.52, 13.405 - round / 50),
    ]);
    // The request's startTime is in milliseconds since the epoch, like Date.now() in the viewer,
    // so the two can be subtracted.
    delays.push(shownAt - post.request().timing().startTime);
  }
  report({ what: "from a posted fix to the moved marker", value: median(delays), unit: "ms", limit: 200 });
});
