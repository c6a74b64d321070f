/*
 * Types, taps and pastes in the message composer, opened alone on a harness page, and compares the
 * markup that it sends. Before each test the harness is opened anew and the field gets the caret;
 * the shared handle then reaches the list of sent messages and the function that copies one. The
 * tests run as on a phone, except for the last group, which turns touch off because Enter works
 * differently on a desktop.
 */
import type { JSHandle, Page } from "@playwright/test";
import { expect, openHarness, test } from "./fixture";
import type * as Harness from "./harness/composer.harness";
import { holdUntilShown } from "./steps/thread";

// The labels that the tests look for are in Russian, so they depend on this locale.
test.use({ locale: "ru-RU" });

/**
 * Belongs to the page as beforeEach opened it. A reload makes the handle useless, so the test that
 * reloads works through the page alone.
 */
let harness: JSHandle<typeof Harness>;

const input = (page: Page) => page.getByRole("textbox", { name: "Сообщение" });
/**
 * Without an exact match "👋" would also find "👋🏽", which contains it.
 */
const button = (page: Page, name: string) => page.getByRole("button", { name, exact: true });

async function press(page: Page, key: string, times: number) {
  for (let count = 0; count < times; count++) await page.keyboard.press(key);
}

async function send(page: Page) {
  await button(page, "Отправить").tap();
  // An empty field tells that the message has gone, so the last one in the list is the one just
  // sent.
  await expect(input(page)).toBeEmpty();
  return harness.evaluate(({ sent }) => sent.at(-1));
}

test.beforeEach(async ({ page }) => {
  harness = await openHarness<typeof Harness>(page, "composer");
  await input(page).click();
});

test("styles markup as it is typed, formats a selection and links a mention", async ({ page }) => {
  await page.keyboard.type("**bold** and thin");
  await expect(input(page).getByText("bold")).toHaveCSS("font-weight", "700");

  // From the end of the text, four steps select just the word "thin".
  await press(page, "Shift+ArrowLeft", 4);
  await button(page, "Форматирование").tap();
  await button(page, "Курсив").tap();
  await expect(input(page).getByText("thin")).toHaveCSS("font-style", "italic");

  // Drops the selection, which the next typed character would otherwise replace.
  await page.keyboard.press("End");
  await page.keyboard.type(" @an");
  await button(page, "@anna Анна Орлова").tap();
  await page.keyboard.type("hi");
  await button(page, "Новая строка").tap();
  await page.keyboard.type("!");
  // The space before "hi" was not typed; it came with the chosen mention.
  expect(await send(page)).toBe("**bold** and __thin__ [anna](zuna://user/u-anna) hi\n!");
});

test("three quick emoji land at the caret in order, and the grid stays put", async ({ page }) => {
  await page.keyboard.type("ab");
  await page.keyboard.press("ArrowLeft");
  await button(page, "Смайлики и стикеры").tap();
  // All places are measured before the first tap, so the taps can follow quickly. If an added
  // emoji moved the grid, the later ones would land on something else.
  const boxes = [];
  for (const glyph of ["😀", "😂", "😉"]) boxes.push((await button(page, glyph).boundingBox())!);
  for (const { x, y } of boxes) await page.touchscreen.tap(x + 20, y + 20);

  await button(page, "Клавиатура").tap();
  await page.keyboard.type("-");
  // The caret stood between "a" and "b". Each emoji goes in after the one before, and the dash
  // after all three.
  expect(await send(page)).toBe("a😀😂😉-b");
});

test("a tab jumps to its section, and a long press chooses a tone that outlives a reload", async ({
  page,
}) => {
  await button(page, "Смайлики и стикеры").tap();
  await page.getByRole("tab", { name: "Флаги" }).tap();
  await expect(button(page, "🏁")).toBeInViewport();
  await expect(page.getByRole("tab", { selected: true })).toHaveAccessibleName("Флаги");

  // Brings the list to 950 pixels from its top, wherever the tab has left it: from 3000, for
  // instance, it scrolls by -2050.
  await page.getByTestId("emoji-list").evaluate((list) => list.scrollBy(0, 950 - list.scrollTop));
  await holdUntilShown(button(page, "👋"), button(page, "👋🏽"));
  await button(page, "👋🏽").tap();
  await expect(input(page)).toHaveText("👋🏽");
  // The chosen tone takes the place of the plain hand in the grid and is not added beside it.
  await expect(button(page, "👋")).toHaveCount(0);

  await page.reload();
  await button(page, "Смайлики и стикеры").tap();
  // The hand stands first among the recent ones with its tone, so both the choice and the recent
  // list were kept.
  await expect(page.getByTestId("emoji-list")).toHaveText(/^Недавние👋🏽Смайлики/);
});

test("a message copied in the app is pasted with its formatting and its mention", async ({
  page,
  context,
}) => {
  await context.grantPermissions(["clipboard-read", "clipboard-write"]);
  await harness.evaluate(({ copyMessage }) => copyMessage("**see** [anna](zuna://user/u-anna)"));
  await page.keyboard.type("( )");
  // Two steps back from the end of "( )" put the caret right after the opening bracket. The pasted
  // text goes there, and the typed space stays behind it.
  await press(page, "ArrowLeft", 2);
  await page.keyboard.press("ControlOrMeta+v");
  await expect(input(page)).toHaveText("(**see** @anna )");
  await page.keyboard.type("!");
  expect(await send(page)).toBe("(**see** [anna](zuna://user/u-anna)! )");
});

test("Enter breaks the line on a phone", async ({ page }) => {
  await page.keyboard.type("one\ntwo");
  expect(await send(page)).toBe("one\ntwo");
});

test.describe("on a desktop", () => {
  test.use({ isMobile: false, hasTouch: false });

  test("Enter picks a mention or sends, and Shift+Enter breaks the line", async ({ page }) => {
    // Each \n is a press of Enter. The first finds an empty field and sends nothing, the second
    // picks the mention, and the one after "there" sends, so the list holds a single message.
    await page.keyboard.type("\n@an\nhi");
    await page.keyboard.press("Shift+Enter");
    await page.keyboard.type("there\n");
    await expect(input(page)).toBeEmpty();
    expect(await harness.evaluate(({ sent }) => sent)).toEqual(["[anna](zuna://user/u-anna) hi\nthere"]);
  });

  test("Enter mentions the person to whom the arrow keys have led", async ({ page }) => {
    await page.keyboard.type("@");
    await press(page, "ArrowDown", 7);
    await press(page, "ArrowUp", 1);
    const chosen = button(page, "@guest5 Гость 5");
    await expect(chosen).toBeInViewport({ ratio: 1 });
    // Enter picks guest5, and the new @ opens a fresh list, where one step up leads to guest7.
    await page.keyboard.type("\n@");
    await press(page, "ArrowUp", 1);
    // The first Enter picks the mention and the second sends the message.
    await page.keyboard.type("\n\n");
    expect(await harness.evaluate(({ sent }) => sent)).toEqual([
      "[guest5](zuna://user/u5) [guest7](zuna://user/u7) ",
    ]);
  });
});
