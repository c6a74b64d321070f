/*
 * Opens a gallery of the app's art in a browser, takes screenshots of it in four looks, and checks
 * what moves in it: the streaks, the window that a swipe opens and a mood's video. Each test
 * starts with openGallery, which paints two pictures, serves them for the picture requests and
 * then loads the harness page. The harness functions called through evaluate decide what the page
 * shows, and the test then finds it by test id.
 */
import type { Page } from "@playwright/test";
import { expect, openHarness, test } from "./fixture";
import type * as Art from "./harness/art.harness";
import { swipe } from "./steps/fingers";
import { aVideo } from "./steps/media";

const LOOKS = [
  { palette: "zuna", mode: "light" },
  { palette: "zuna", mode: "dark" },
  { palette: "console", mode: "light" },
  { palette: "console", mode: "dark" },
] as const;

async function openGallery(page: Page) {
  // Painting replaces the content of this very page, so it has to be over before the harness is
  // opened in it.
  const pictures = { face: await paint(page, "#C86", "🙂"), mood: await paint(page, "#8BD", "😉") };
  await page.route("**/pictures/**", (route) =>
    route.fulfill({
      contentType: "image/png",
      body: route.request().url().includes("/face") ? pictures.face : pictures.mood,
    }),
  );
  return openHarness<typeof Art>(page, "art");
}

async function paint(page: Page, color: string, emoji: string): Promise<Buffer> {
  await page.setContent(
    `<p style="width:160px;font:100px/160px serif;text-align:center;background:${color}">${emoji}`,
  );
  return page.locator("p").screenshot();
}

test("draws every streak style and the avatars in every look", async ({ page }, info) => {
  const gallery = await openGallery(page);
  for (const look of LOOKS) {
    const name = `${look.palette} ${look.mode}`;
    await page.setViewportSize({ width: 1130, height: 1440 });
    await gallery.evaluate((art) => art.showStreaks(false));
    // All 104 have to be there before the screenshot, or it could show a gallery half drawn.
    await expect(page.getByTestId("streak-indicator")).toHaveCount(13 * 8);
    await gallery.evaluate((art, next) => art.useThemeStore.setState(next), look);
    // The look's name on the page tells that the new theme has been drawn, not merely stored.
    await expect(page.getByText(name)).toBeVisible();
    await page.screenshot({ path: info.outputPath(`streaks ${name}.png`), scale: "css" });

    await page.setViewportSize({ width: 390, height: 660 });
    await gallery.evaluate((art) => art.showAvatars());
    await expect(page.getByTestId("hero").locator("img")).toBeAttached();
    await page.screenshot({ path: info.outputPath(`avatars ${name}.png`) });
  }
});

test("moves the streak art", async ({ page }) => {
  const gallery = await openGallery(page);
  await gallery.evaluate((art) => art.showStreaks(true));
  const glint = page.getByTestId("streak-motion").first();
  const before = await glint.getAttribute("transform");
  // Rules out a missing attribute, which would differ from the empty string below and let the test
  // pass without any movement.
  expect(before).toMatch(/^matrix\(/);
  await expect(glint).not.toHaveAttribute("transform", before ?? "");
});

test("a swipe across a hero opens its mood in the largest centred circle", async ({ page }, info) => {
  const gallery = await openGallery(page);
  await gallery.evaluate((art) => art.showAvatars());
  await expect(page.getByTestId("hero").getByRole("button")).toBeVisible();
  const hero = (await page.getByTestId("hero").boundingBox())!;

  await swipe(page, { x: 100, y: hero.y + 100 }, { x: 160, y: hero.y + 100 });

  const window = page.getByTestId("mood-window");
  // The window closes by itself soon after, as the last line expects, so it is measured every 50
  // ms to catch it at full size.
  await expect
    .poll(() => window.boundingBox(), { intervals: [50] })
    .toEqual({ x: hero.x, y: hero.y + 50, width: 300, height: 300 });
  await page.screenshot({ path: info.outputPath("mood.png") });
  await expect(window).toHaveCount(0);
});

test("a mood's video is fetched, fades in and plays to its end", async ({ page }) => {
  const gallery = await openGallery(page);
  const { buffer } = await aVideo(page, { width: 160, height: 120, seconds: 1 });
  await page.route("**/mood.mp4", (route) => route.fulfill({ body: buffer }));
  await gallery.evaluate((art) => art.showAvatars(true));

  // A busy machine may play all of it before a test could look for the video.
  const end = await page.evaluateHandle(() => ({
    opacity: new Promise<string>((resolve) =>
      addEventListener(
        "ended",
        ({ target }) => resolve((target as Element).closest<HTMLElement>("[style*=opacity]")!.style.opacity),
        { capture: true },
      ),
    ),
  }));
  // The listener has to be in place before this tap. Its promise is wrapped in an object because
  // evaluateHandle would wait for a bare one, and the tap would never come. It listens in the
  // capture phase, since "ended" does not bubble.
  await page.getByTestId("hero").getByRole("button").tap();
  // Waits here until the video has ended, and reads the opacity it had at that moment.
  expect(Number(await end.evaluate(({ opacity }) => opacity))).toBeGreaterThan(0.5);
  await expect(page.getByTestId("mood-window")).toHaveCount(0);
});
