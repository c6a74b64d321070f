/*
 * Follows settings through the events that could lose them: a reload, signing out and in, and a
 * second phone. The first test changes language and look, then uses the same appearance page to
 * check the layout in wide and low windows. The second contrasts a switch that is kept on one
 * phone with a privacy choice that another phone sees too. Rows are pressed one after another by
 * the start of their titles, in the language shown at that moment.
 */
import type { Page } from "@playwright/test";
import { expect, test } from "./fixture";
import { button, closeWelcome, createAccount, newPerson, signIn, signOut, signUp } from "./steps/account";
import { answerAlert } from "./steps/contacts";
import { signInOnNewPhone } from "./steps/devices";
import { openBackup } from "./steps/security";

const radio = (page: Page, name: string) => page.getByRole("radio", { name });
/**
 * Only the start of the name is compared, because a row's name may go on with its present value,
 * as “Last seen” does with “My contacts”. The title goes into the pattern unescaped, so it must
 * hold no special characters.
 */
const row = (page: Page, title: string) => page.getByRole("button", { name: new RegExp(`^${title}`) });

async function follow(page: Page, ...titles: string[]): Promise<void> {
  for (const title of titles) await row(page, title).click();
}

/** The console look has no round corners, and its dark tab bar is nearly black. */
async function expectDarkConsole(page: Page, tab: string): Promise<void> {
  // The pattern below lets each colour channel run from 0 to 49: 26 passes, 50 does not.
  await expect(button(page, tab)).toHaveCSS("border-radius", "0px");
  await expect(page.getByTestId("tabBar")).toHaveCSS(
    "background-color",
    /^rgb\([1-4]?\d, [1-4]?\d, [1-4]?\d\)/,
  );
}

/** Resolves with the background of the first screen that the next page draws. */
async function firstBackground(page: Page): Promise<string> {
  // The exposed function outlives the reload, so the new page can call it and thereby resolve the
  // promise. A name can be exposed only once on a page, so this helper serves once per page.
  const drawn = new Promise<string>((resolve) => void page.exposeFunction("noteBackground", resolve));
  await page.addInitScript(() => {
    const observer = new MutationObserver(() => {
      const colors = [...document.querySelectorAll("#root *")].map(
        (view) => getComputedStyle(view).backgroundColor,
      );
      // Views without a background of their own compute to this transparent value and are passed
      // over. The first other colour in document order counts.
      const color = colors.find((color) => color !== "rgba(0, 0, 0, 0)");
      if (!color) return;
      // Without this, later changes would go on reporting colours.
      observer.disconnect();
      Object(window).noteBackground(color);
    });
    // The init script runs before the page's own scripts, when `#root` may not exist yet, so the
    // whole document is observed.
    observer.observe(document, { childList: true, subtree: true });
  });
  await page.reload();
  return drawn;
}

test("signs up, changes language and look, and finds both after signing out and in", async ({
  page,
  backend,
}) => {
  const anna = newPerson("Anna");
  await createAccount(page, backend, anna);
  await closeWelcome(page);

  await follow(page, "Settings", "Appearance");
  await radio(page, "Zuna Console").click();
  await radio(page, "Dark").click();
  await follow(page, "Language", "Русский");
  await expectDarkConsole(page, "Настройки");

  expect(await firstBackground(page), "a dark phone starts with a light picture").toBe("rgb(26, 26, 26)");
  await expectDarkConsole(page, "Настройки");
  await follow(page, "Настройки", "Внешний вид");
  await expect(row(page, "Язык")).toContainText("Русский");
  // The language goes back to the system's, because `signOut` and the steps after it look for
  // English texts.
  await follow(page, "Язык", "Как в системе");

  await signOut(page);
  await page.reload();
  await signIn(page, anna);
  await expect(page.getByText("Welcome to Zuna")).toBeHidden();
  await expectDarkConsole(page, "Settings");
  await follow(page, "Settings");
  await expect(page.getByText(`@${anna.userName}`)).toBeVisible();
  await follow(page, "Appearance");
  await expect(radio(page, "Zuna Console")).toBeChecked();
  await expect(radio(page, "Dark")).toBeChecked();

  await page.setViewportSize({ width: 1280, height: 800 });
  // The width is polled, since the layout may follow the new window size a little later.
  await expect
    .poll(
      async () => (await row(page, "Language").boundingBox())!.width,
      "a page does not fill a wide window",
    )
    .toBeLessThan(640);
  const offer = (await button(page, "Show as a phone").boundingBox())!;
  const title = (await page.getByRole("heading", { name: "Appearance" }).boundingBox())!;
  // The title must begin below the lower edge of the offer: with an offer at y 10 and 40 high, it
  // has to start beyond 50.
  expect(title.y, "the offer covers no title").toBeGreaterThan(offer.y + offer.height);

  const lastRow = page.getByText("Chat wallpaper");
  await page.setViewportSize({ width: 1280, height: 480 });
  // This makes sure that the low window really hides the last row, as the wheel would otherwise
  // prove nothing.
  await expect(lastRow).not.toBeInViewport();
  await page.mouse.move(100, 300);
  await page.mouse.wheel(0, 2000);
  await expect(lastRow, "the wheel scrolls a page from beside it, too").toBeInViewport();
});

test("keeps the wallpaper switch on the phone, and the time last seen on the server", async ({
  page,
  backend,
  newPhone,
}) => {
  test.slow();
  const anna = newPerson("Anna");
  await signUp(page, backend, anna);
  // The reload below would make a backup, which the other phone would first be offered.
  await openBackup(page);
  await page.getByRole("switch", { name: "Automatically once a day" }).click();
  await button(page, "Back").last().click();
  // While the closed page is still leaving there can be two such buttons, and the click in
  // `follow` fails on more than one match.
  await expect(button(page, "Back")).toHaveCount(1);
  await follow(page, "Back", "Appearance");
  await page.getByRole("switch", { checked: true }).press("Space");
  await follow(page, "Back", "Privacy");
  await expect(row(page, "Last seen")).toContainText("My contacts");
  await follow(page, "Last seen");
  await answerAlert(page, "Nobody");
  await expect(row(page, "Last seen")).toContainText("Nobody");

  await page.reload();
  await follow(page, "Settings", "Appearance");
  // The locator names no switch, so this also demands that the page has just one.
  await expect(page.getByRole("switch")).not.toBeChecked();

  const other = await newPhone();
  await signInOnNewPhone(other, backend, anna);
  await follow(other, "Settings", "Privacy");
  await expect(row(other, "Last seen")).toContainText("Nobody");
});
