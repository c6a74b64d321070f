// The sticker panel and a thread of 200 stickers, in the app as it is shipped.
import type { Page } from "@playwright/test";
import { expect, test } from "../tests/e2e/fixture";
import { button } from "../tests/e2e/steps/account";
import { twoInChat } from "../tests/e2e/steps/media";
import { openStickers } from "../tests/e2e/steps/profile";
import { drag } from "./app/frames";
import { lateFramesDuring } from "./app/lateFrames";
import { report } from "./report";

const MESSAGES = 200;
const WATCH_MS = 4000;
const SCROLL = { distance: 12_000, pointsASecond: 1500 };

/**
 * Nothing is touched while this runs, so late frames come from the animations alone.
 */
const watchStanding = (page: Page) => lateFramesDuring(page, () => page.waitForTimeout(WATCH_MS));

/** Counts the stickers that draw within half a second, by whether they are on the screen. */
function countDrawing(page: Page) {
  return page.getByTestId("sticker-view").evaluateAll(async (views) => {
    // Each sticker has its own observer, and any change of an attribute inside it counts as
    // drawing. The set keeps a sticker that changes many times from being counted more than once.
    const drawing = new Set<Element>();
    for (const view of views)
      new MutationObserver(() => drawing.add(view)).observe(view, { attributes: true, subtree: true });
    await new Promise((resolve) => setTimeout(resolve, 500));
    const boxes = [...drawing].map((view) => view.getBoundingClientRect());
    // A sticker that is partly visible counts as in sight. On a screen 800 high, one from 780 to
    // 880 is in sight and one from 820 to 920 is not.
    const inSight = boxes.filter(({ top, bottom }) => bottom >= 0 && top <= innerHeight).length;
    return { inSight, outOfSight: boxes.length - inSight };
  });
}

/**
 * Plays the given animations on a page without the app, which shows what the player itself costs
 * on this machine.
 */
async function playBare(page: Page, files: string[], size: number): Promise<void> {
  await page.setContent(
    '<meta name="viewport" content="width=device-width"><body style="display: flex; flex-wrap: wrap">',
  );
  await page.addScriptTag({ path: "node_modules/lottie-web/build/player/lottie_light.min.js" });
  await page.evaluate(
    ([files, size]) => {
      for (const file of files) {
        const container = document.body.appendChild(document.createElement("div"));
        container.style.cssText = `width: ${size}px; height: ${size}px`;
        // The script tag puts the player on the window, where TypeScript does not know it; hence
        // the lookup by name.
        Reflect.get(window, "lottie").loadAnimation({ container, animationData: JSON.parse(file) });
      }
    },
    [files, size] as const,
  );
}

test("stickers", async ({ page, newPhone, backend }) => {
  const files: Promise<string>[] = [];
  // The listener is set before the panel opens, so that no sticker file is missed. The bodies are
  // kept as promises and awaited when the bare page needs them.
  page.on("response", (response) => response.url().includes("/stickers/") && files.push(response.text()));
  const borisPage = await newPhone();
  await twoInChat(page, borisPage, backend);
  await borisPage.close();
  await openStickers(page);
  const list = page.getByTestId("sticker-list");
  await expect(list.getByTestId("sticker-view")).toHaveCount(24);

  // Only the stickers moving in sight are counted, and the bare page then plays that many files at
  // the same size, so that the two figures can be compared.
  const { inSight: players } = await countDrawing(page);
  const panel = await watchStanding(page);
  const size = await list
    .getByTestId("sticker-view")
    .first()
    .evaluate((view) => view.clientWidth);
  // The panel is closed before the bare page is measured, so its animations do not compete with
  // the bare ones.
  await button(page, "Keyboard").click();
  const barePage = await newPhone();
  await playBare(barePage, (await Promise.all(files)).slice(0, players), size);
  const floor = await watchStanding(barePage);
  await barePage.close();
  report({ what: `${players} bare players: late frames`, value: floor, unit: "%" });
  // The app may have five percentage points more late frames than the bare players: a floor of 1.4
  // gives a limit of 6.
  report({ what: "open sticker panel: late frames", value: panel, unit: "%", limit: Math.round(floor + 5) });

  // The thread is filled with the stickers standing, which is quicker.
  await page.emulateMedia({ reducedMotion: "reduce" });
  await openStickers(page);
  // The 24 stickers are sent in rotation: eight full rounds and eight more make 200. A dispatched
  // click needs no scrolling to the button and no wait for it to hold still.
  for (let sent = 0; sent < MESSAGES; sent++)
    await list
      .getByRole("button")
      .nth(sent % 24)
      .dispatchEvent("click");
  // No message may still show the clock, or the sending would go on during the measured scroll.
  await expect(page.getByTestId("sticker").locator("..").getByText("🕓")).toHaveCount(0, {
    timeout: 120_000,
  });
  await button(page, "Keyboard").click();
  // Motion has to be back before the drag, since still stickers would cost nothing.
  await page.emulateMedia({ reducedMotion: "no-preference" });

  const late = await lateFramesDuring(page, () => drag(page, SCROLL.distance, SCROLL.pointsASecond));
  // Counted after the drag, with the thread at rest where it stopped.
  const { inSight, outOfSight } = await countDrawing(page);
  report({
    what: `thread of ${MESSAGES} stickers, ${inSight} moving at a time: late frames`,
    value: late,
    unit: "%",
    limit: 5,
  });
  report({ what: "stickers that draw out of sight", value: outOfSight, unit: "", limit: 0 });
});
