import type { Page } from "@playwright/test";
import { expect, openHarness, test } from "./fixture";
import type * as Harness from "./harness/toolkit.harness";

/**
 * This declares a type and creates nothing. The global exists in the page alone, so harness can be
 * used only inside functions that are handed to page.evaluate.
 */
declare const harness: typeof Harness;

test.use({ hasPhoneBook: true });

const open = (page: Page, query?: string) => openHarness(page, "toolkit", query);
const button = (page: Page, name: string) => page.getByRole("button", { name, exact: true });
/**
 * The whole list is compared, so an extra event or a wrong order fails just as a missing one does.
 */
const expectHeard = (page: Page, heard: unknown[]) =>
  expect.poll(() => page.evaluate(() => harness.heard)).toEqual(heard);
/**
 * Without a start the caret is expected at the end of the draft, and without an end the selection
 * is empty. Positions count UTF-16 units, as length does.
 */
const expectDraft = (page: Page, draft: string, start = draft.length, end = start) =>
  expect.poll(() => page.evaluate(() => harness.composer)).toEqual({ draft, selection: { start, end } });

const pressEscape = (page: Page) => page.keyboard.press("Escape");
async function pressBrowserBack(page: Page): Promise<void> {
  await page.goBack();
  // The page steps forward again, to be ready for the next press.
  await page.waitForFunction(() => history.state !== null);
}

for (const [name, pressBack] of Object.entries({
  Escape: pressEscape,
  "the browser's back": pressBrowserBack,
})) {
  test(`alerts queue above a modal, and ${name} closes one thing at a time`, async ({ page }) => {
    await open(page);
    await button(page, "Open").tap();
    await page.evaluate(() => {
      const { Alert, heard } = harness;
      Alert.alert("Firm", "Answer me", [{ text: "Yes", onPress: () => heard.push("yes") }]);
      Alert.alert("Soft", "", [], { cancelable: true, onDismiss: () => heard.push("dismissed") });
    });
    await expect(page.getByRole("alertdialog", { name: "Firm" })).toHaveAccessibleDescription("Answer me");
    // Firm is not cancelable, so this press must leave it open: its Yes is tapped next, and only
    // then does Soft get the focus.
    await pressBack(page);
    await button(page, "Yes").tap();
    await expect(page.getByRole("alertdialog", { name: "Soft" })).toBeFocused();
    await pressBack(page);
    await button(page, "Inside").tap();
    // The modal goes with this press. Together with the one after it, it adds a single "back" to
    // the list.
    await pressBack(page);
    await expect(button(page, "Inside")).toBeHidden();
    await pressBack(page);
    await expectHeard(page, ["yes", "dismissed", "inside", "back"]);
  });
}

test("a sign-in prompt takes a name, and a tap outside cancels it", async ({ page }) => {
  await open(page);
  // The callers keep the promise and await it later, since it settles only once the prompt is
  // answered. A rejection is turned into its code, which can then be compared like a result.
  const signIn = () =>
    page.evaluate(() =>
      harness.YandexAuth.get()
        ?.login()
        .catch(({ code }) => code),
    );
  const accepted = signIn();
  await expect(button(page, "Войти")).toBeDisabled();
  // The line feed is typed as Enter and submits the prompt. The spaces around the name must be
  // gone from the answer.
  await page.keyboard.type(" anna \n");
  expect(await accepted).toBe("anna");

  const cancelled = signIn();
  await page.getByRole("dialog").tap({ position: { x: 5, y: 5 } });
  expect(await cancelled).toBe("CANCELLED");
});

test("the share panel copies its text", async ({ page, context }) => {
  await context.grantPermissions(["clipboard-read", "clipboard-write"]);
  await open(page);
  await page.evaluate(() => {
    // Without the browser's own share function the panel has to step in. The share call below is
    // not awaited, because the tap on the panel must be able to follow.
    Object.assign(navigator, { share: undefined });
    void harness.Share.share({ message: "Join me", url: "https://example.org/anna" });
  });
  await button(page, "Копировать").tap();
  await expect(page.getByRole("status")).toHaveText("Скопировано");
  expect(await page.evaluate(() => navigator.clipboard.readText())).toBe("Join me\nhttps://example.org/anna");
  await expect(page.getByRole("status")).toBeHidden();
});

test("a file of contacts becomes the phone book, also after a reload", async ({ page }) => {
  await open(page);
  const asked = page.evaluate(() => harness.Permissions.requestMultiple(["READ_CONTACTS", "CAMERA"]));
  // The wait for the chooser starts before the tap, or its event could be missed.
  const [chooser] = await Promise.all([page.waitForEvent("filechooser"), button(page, "Выбрать файл").tap()]);
  const buffer = Buffer.from("BEGIN:VCARD\nFN:Ann\nTEL:+15550100\nEND:VCARD\n");
  await chooser.setFiles({ name: "all.vcf", mimeType: "text/vcard", buffer });
  expect(await asked).toEqual({ READ_CONTACTS: "granted", CAMERA: "granted" });
  // Opening the page anew drops what it held in memory, so the contacts must come from storage.
  await open(page);
  expect(await page.evaluate(() => harness.getAllContacts())).toMatchObject([
    { phoneNumbers: ["+15550100"] },
  ]);
});

test("a resized picture is shown from the app's files", async ({ page }) => {
  await open(page);
  await page.evaluate(() => harness.showPicture());
  await expectHeard(page, [100]);
});

test("a text file is readable in a new tab, also one from before UTF-8", async ({ page, context }) => {
  await open(page);
  const text = "Привет из старого файла";
  // In windows-1251 the letters from А to я lie in one run, 0x350 below their Unicode numbers: П
  // is 0x41F and becomes 0xCF. The space is the one character here outside that run.
  const windows1251 = [...text].map((letter) => (letter === " " ? 32 : letter.charCodeAt(0) - 0x350));
  // The letter я takes two bytes in UTF-8, and the last one is dropped. A text that ends in half a
  // character must still be read as UTF-8, not taken for the older encoding.
  const cutOff = [...Buffer.from(`${text}!я`)].slice(0, -1);
  for (const bytes of [[...Buffer.from(text)], cutOff, windows1251]) {
    const opened = context.waitForEvent("page");
    await page.evaluate((bytes) => harness.viewText(bytes), bytes);
    await expect((await opened).locator("body")).toContainText(text);
  }
});

test("a video plays from the app's files to its end", async ({ page }) => {
  await open(page);
  await page.evaluate(() => harness.playVideo());
  await expectHeard(page, [320, "ended"]);
});

test("a video tells when a media key pauses it, and leaves nothing to play once it is closed", async ({
  page,
}) => {
  await open(page);
  await page.evaluate(() => harness.playVideo(true));
  await expectHeard(page, [320]);
  // The browser does the same for such a key.
  const video = await page.locator("video").elementHandle();
  await video?.evaluate((element: HTMLVideoElement) => element.pause());
  await expectHeard(page, [320, { paused: true }]);
  await page.evaluate(() => harness.showPicture());
  // A readyState of 0 means that the element holds no media. The handle was taken while the video
  // was shown, so it still reaches the element after the picture has replaced it.
  await expect.poll(() => video?.evaluate((element: HTMLVideoElement) => element.readyState)).toBe(0);
});

test("the font scale of the address enlarges text up to its limit", async ({ page }) => {
  await open(page, "fontScale=1.5");
  await expect(page.getByText("Capped")).toHaveCSS("font-size", "26px");
  await expect(page.getByText("Open")).toHaveCSS("font-size", "21px");
});

test.describe("the styled input", () => {
  const field = (page: Page) => page.getByRole("textbox", { name: "Message" });
  async function press(page: Page, ...keys: string[]): Promise<void> {
    for (const key of keys) await page.keyboard.press(key);
  }

  test.beforeEach(async ({ page }) => {
    await open(page);
    await field(page).tap();
  });

  test("styles text as it is typed, and the caret stays where it was", async ({ page }) => {
    await page.keyboard.type("a *b  c");
    // Two steps left of the end at 7 is position 5, between the two spaces. Typing "*!" there
    // closes the bold stretch and leaves the caret at 7, and three steps back then select 4 to 7,
    // across the border of the styled text.
    await press(page, "ArrowLeft", "ArrowLeft");
    await page.keyboard.type("*!");
    await expectDraft(page, "a *b *! c", 7);
    await expect(field(page).getByText("*b *")).toHaveCSS("font-weight", "700");
    await press(page, ...Array(3).fill("Shift+ArrowLeft"));
    await expectDraft(page, "a *b *! c", 4, 7);
  });

  test("counts line feeds exactly, at the end too", async ({ page }) => {
    await page.keyboard.type("\na\n\n");
    await expectDraft(page, "\na\n\n");
    await page.keyboard.type("b");
    await expectDraft(page, "\na\n\nb");
    // Each Backspace must take exactly one character, so a line feed at the end may be neither
    // doubled nor lost. Only the truly empty field shows its placeholder again.
    for (const left of ["\na\n\n", "\na\n", "\na", "\n", ""]) {
      await press(page, "Backspace");
      await expectDraft(page, left);
    }
    const placeholder = await field(page).evaluate((it) => getComputedStyle(it, "::before").content);
    expect(placeholder).toBe('"Message"');
    await page.keyboard.type("line\n".repeat(12));
    // This is the height still hidden under the visible part. Near zero means that the field has
    // scrolled along with the caret.
    const hiddenBelow = await field(page).evaluate((it) => it.scrollHeight - it.scrollTop - it.clientHeight);
    expect(hiddenBelow).toBeLessThan(2);
  });

  test("keeps the lines of a text that arrives in one piece", async ({ page }) => {
    await page.keyboard.type("<x>");
    await press(page, "ArrowLeft", "Shift+ArrowLeft");
    // The selection is the x at 1 to 2. Six characters replace it, so the caret ends at 7, before
    // the closing bracket.
    await page.keyboard.insertText("a\nb\n\nc");
    await expectDraft(page, "<a\nb\n\nc>", 7);
  });

  test("a window that shrinks while it has the focus is a keyboard", async ({ page }) => {
    await page.evaluate(() => {
      const { Keyboard, heard } = harness;
      Keyboard.addListener("keyboardDidShow", ({ endCoordinates }) => heard.push(endCoordinates.height));
      Keyboard.addListener("keyboardDidHide", () => heard.push("hidden"));
    });
    // The window loses 844 - 544 = 300 pixels, which is the keyboard height that is reported. The
    // field already has the focus from beforeEach.
    await page.setViewportSize({ width: 390, height: 544 });
    await expectHeard(page, [300]);
    await page.setViewportSize({ width: 390, height: 844 });
    await expectHeard(page, [300, "hidden"]);
  });

  test("pastes plain text over the selection", async ({ page, context }) => {
    await context.grantPermissions(["clipboard-read", "clipboard-write"]);
    // The clipboard offers both forms, and the plain one has to win with its tags as literal text.
    // Its \r\n becomes \n, while the tab and the trailing spaces stay.
    await page.evaluate(() =>
      navigator.clipboard.write([
        new ClipboardItem({ "text/html": "<h1>no</h1>", "text/plain": "<i>\r\n\t*b*  \n" }),
      ]),
    );
    await page.keyboard.type("old");
    await press(page, "Shift+ArrowLeft", "ControlOrMeta+v");
    await expectDraft(page, "ol<i>\n\t*b*  \n");
  });

  test("takes emoji at the caret, with the focus and without, and deletes them whole", async ({ page }) => {
    await page.keyboard.type("ab");
    await press(page, "ArrowLeft");
    await expectDraft(page, "ab", 1);
    await button(page, "Emoji").tap();
    await expect(field(page)).toBeFocused();
    // The second emoji is tapped while the field has no focus, so it must go to the remembered
    // caret. Each takes 2 units and the family 8, which moves the caret from 1 to 13. One
    // Backspace then removes all 8 and leaves it at 5.
    for (const name of ["Blur", "Emoji", "Focus"]) await button(page, name).tap();
    await page.keyboard.insertText("👩‍👩‍👧");
    await expectDraft(page, "a😀😀👩‍👩‍👧b", 13);
    await press(page, "Backspace");
    await expectDraft(page, "a😀😀b", 5);
  });

  test("lets an input method finish its word, unless the draft is sent", async ({ page, context }) => {
    const ime = await context.newCDPSession(page);
    // Each call replaces the whole unfinished word, as an input method does while its user is
    // still typing. The steps contain style marks, so styling must not break the composition off.
    const compose = (text: string) =>
      ime.send("Input.imeSetComposition", { text, selectionStart: text.length, selectionEnd: text.length });
    for (const step of ["*", "*ni*", "*ni*h"]) await compose(step);
    await page.keyboard.insertText("*你*好");
    await expectDraft(page, "*你*好");
    await expect(field(page).getByText("*你*")).toHaveCSS("font-weight", "700");

    // This word is never finished. After Send neither it nor the earlier text may come back, so
    // the draft is just the next letter.
    await compose("ma");
    await button(page, "Send").tap();
    await page.keyboard.type("x");
    await expectDraft(page, "x");
  });
});
