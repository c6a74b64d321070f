/*
 * Checks a gallery of the app's controls in a real browser, one gallery page at a time. A test
 * opens the gallery, shows a page by its name, and then either measures what was laid out or acts
 * on it and reads what the callbacks were told. That record lasts as long as the opened gallery,
 * so steps within one test add to the same list.
 */
import type { Locator, Page } from "@playwright/test";
import { expect, openHarness, test } from "./fixture";
import type * as Harness from "./harness/kit.harness";

/**
 * Taken from the harness itself, so a change to its arguments shows up here when types are
 * checked.
 */
type Show = Parameters<typeof Harness.show>;

const CONTROLS = 'button, [role="tab"], [role="checkbox"]';

async function openGallery(page: Page, query?: string) {
  const harness = await openHarness<typeof Harness>(page, "kit", query);
  return {
    pageNames: await harness.evaluate(({ pageNames }) => pageNames),
    // Fetches the record anew at each call, which is what lets it be handed to expect.poll.
    heard: () => harness.evaluate(({ heard }) => heard),
    async show(...args: Show) {
      // The arguments travel into the page as data. The wait that follows relies on each gallery
      // page carrying its own name as test id.
      await harness.evaluate(({ show }, args) => show(...args), args);
      await page.getByTestId(args[0]).waitFor();
    },
  };
}

/** Counted from the control's top left corner. By mouse: the browser would nudge a finger onto the nearest control. */
async function clickAt(control: Locator, x: number, y: number) {
  // The box is null for a control that is not visible, so it must be on show. A negative y lands
  // above the control.
  const box = (await control.boundingBox())!;
  await control.page().mouse.click(box.x + x, box.y + y);
}

for (const palette of ["zuna", "console"] as const) {
  test(`every control has a name and 44 points to hit in the ${palette} look`, async ({ page }) => {
    const gallery = await openGallery(page);
    const faults: string[] = [];
    for (const name of gallery.pageNames) {
      await gallery.show(name, palette);
      const controls = await page.locator(CONTROLS).evaluateAll((elements) =>
        elements.map((control) => {
          // A control may carry a direct child that marks a larger touch area; that is then
          // measured in place of the control.
          const { width, height } = (
            control.querySelector(":scope > [data-touch-area]") ?? control
          ).getBoundingClientRect();
          // The shorter side decides, rounded, so 43.5 passes as 44. A control without a label is
          // named by its text.
          return {
            label: control.ariaLabel ?? control.textContent,
            side: Math.round(Math.min(width, height)),
          };
        }),
      );
      // A page on which the selector finds nothing would pass unnoticed; the icons page alone may
      // have no controls.
      expect(controls.length > 0 || name === "icons").toBe(true);
      faults.push(
        ...controls
          .filter(({ label, side }) => !label || side < 44)
          .map(({ label, side }) => `${name}: "${label}", ${side}`),
      );
    }
    // Faults are gathered over all pages first, so a failure lists every one of them.
    expect(faults).toEqual([]);
  });
}

test("a row and the small buttons on it each take their own taps and keys", async ({ page }) => {
  const gallery = await openGallery(page);
  await gallery.show("rows");
  const row = page.getByRole("button", { name: "Анна" });

  // Nine pixels above the button still count as the button, and eighteen above fall to the row:
  // "audio", then "row". The two presses of Enter add one entry each, so a key on a small button
  // does not reach the row as well.
  await clickAt(page.getByRole("button", { name: "Позвонить" }), 11, -9);
  await clickAt(page.getByRole("button", { name: "Позвонить" }), 11, -18);
  await row.press("Enter");
  await page.getByRole("button", { name: "Видеозвонок" }).press("Enter");

  expect(await gallery.heard()).toEqual(["audio", "row", "row", "video"]);
});

test("a tap on the waveform seeks to where it fell", async ({ page }) => {
  const gallery = await openGallery(page);
  await gallery.show("indicators");
  const bars = page.getByLabel("Позиция воспроизведения");

  await bars.tap({ position: { x: (await bars.boundingBox())!.width * 0.75, y: 13 } });

  // One digit of precision allows a difference below 0.05 from three quarters.
  await expect.poll(gallery.heard).toEqual([expect.closeTo(0.75, 1)]);
});

test("a tap on the code boxes takes the keys, and a removed notice leaves nothing behind", async ({
  page,
}) => {
  const gallery = await openGallery(page);
  await gallery.show("fields");

  await page.getByText("2", { exact: true }).tap();
  // The field already holds 427. The dash and the space are dropped, 1, 9 and 0 fill the six
  // places, and the 5 finds no room.
  await page.keyboard.type("1-9 05");

  await expect(page.getByLabel("Код подтверждения")).toHaveValue("427190");
  await expect(page.getByText("Введите все шесть цифр")).toHaveCount(0);
});

test("a dialog stays under a tap on its card; a menu closes under one beside its rows", async ({ page }) => {
  const gallery = await openGallery(page);
  await gallery.show("dialog");
  await page.getByText("Пожаловаться").tap();
  expect(await gallery.heard()).toEqual([]);

  await gallery.show("menu");
  await page.getByRole("button", { name: "Ответить" }).waitFor();
  // The point lies beside the menu's rows. The single "close" also shows that the dialog before it
  // had reported nothing.
  await page.mouse.click(300, 59);
  expect(await gallery.heard()).toEqual(["close"]);
});

test("a screen's title shrinks before it is cut", async ({ page }) => {
  await page.setViewportSize({ width: 360, height: 640 });
  const gallery = await openGallery(page, "fontScale=1.3");
  await gallery.show("fields", "console");

  // Text that is cut off makes the scroll width exceed the client width, so a difference of 0
  // means that the whole title fits.
  const cutOff = page
    .getByRole("heading", { name: /^Регистр/ })
    .evaluate((title) => title.scrollWidth - title.clientWidth);
  expect(await cutOff).toBe(0);
});

test("text follows the size that is set in the browser", async ({ page }) => {
  // The gallery is opened anew for each measurement, so the second one is laid out with the
  // changed browser setting.
  const titleSize = async () => {
    const gallery = await openGallery(page);
    await gallery.show("dialog");
    return page
      .getByText("Пожаловаться")
      .evaluate((text) => Number.parseFloat(getComputedStyle(text).fontSize));
  };
  const usual = await titleSize();
  const browser = await page.context().newCDPSession(page);
  await browser.send("Page.setFontSizes", { fontSizes: { standard: 20 } });
  // The browser's usual size is 16, and 20 / 16 is 1.25.
  expect(await titleSize()).toBe(1.25 * usual);
});

test("the rows of a sheet that is too long scroll to the edge of the screen", async ({ page }) => {
  const gallery = await openGallery(page);
  for (const [name, height, cutRow] of [
    ["actions", 200, "Закрепить"],
    ["sheet", 150, "Удалить"],
  ] as const) {
    await page.setViewportSize({ width: 390, height });
    await gallery.show(name);
    // This runs inside the page and so gets the height as an argument. It names the button two
    // pixels above the bottom edge, at 198 or 148; finding the cut row there shows that the list
    // reaches the edge with no gap.
    const atEdge = (y: number) => document.elementFromPoint(100, y)?.closest("button")?.textContent;
    await expect.poll(() => page.evaluate(atEdge, height - 2)).toBe(cutRow);
  }
});

test("the last entry of a menu is reached in a window that is too low for it", async ({ page }) => {
  await page.setViewportSize({ width: 390, height: 140 });
  const gallery = await openGallery(page);
  await gallery.show("menu");
  // The wheel acts on what is under the mouse, so the mouse is first brought over the menu. A
  // ratio of 1 asks for the whole last entry to be in view.
  await page.getByRole("button", { name: "Ответить" }).hover();
  await page.mouse.wheel(0, 300);
  await expect(page.getByRole("button", { name: "Удалить" })).toBeInViewport({ ratio: 1 });
});
