/*
 * Runs the app through two real Firefox windows, one per person, against a single test backend.
 * The steps lean on one another: each person signs up in their own browser, they become contacts,
 * and each opens the chat with the other before the text, the photo, the voice message and the
 * call go through it. What one browser sends is awaited in the other, so a step passes when it has
 * arrived and not merely when it was pressed. A failure leaves a screenshot of both windows, and
 * the browsers and the backend are closed either way.
 */
import { writeFile } from "node:fs/promises";
import { expect, test } from "@playwright/test";
import type { Page } from "puppeteer-core";
import { newPerson, type Person } from "../e2e/steps/account";
import { storedFiles } from "../e2e/steps/phoneFiles";
import { startTestBackend, type TestBackend } from "../support/backend";
import { landscapeJpeg } from "../support/pictures";
import { control, openFirefox, press, pressText } from "./firefox";

async function signUp(page: Page, backend: TestBackend, person: Person): Promise<void> {
  await page.goto(backend.origin);
  await press(page, "Sign up");
  await control(page, "Name").fill(person.name);
  await control(page, "Username").fill(person.userName);
  await control(page, "Email").fill(person.email);
  await control(page, "Password").fill(person.password);
  // The click lands ten pixels in from the top left corner of the box, where Puppeteer would by
  // itself aim at the middle.
  for (const box of await page.$$("[role=checkbox]")) await box.click({ offset: { x: 10, y: 10 } });
  await press(page, "Continue");
  // The field is awaited first and the backend is asked for the code afterwards, so the question
  // comes once the form has been sent.
  const code = await control(page, "Verification code").waitHandle();
  await code.type(await backend.latestCode(person.email));
  // Either of the two may lie on top, so neither is pressed with the mouse.
  for (const name of ["Later", "Great, let’s go!"]) {
    // With the visibility check turned off, a button is also found while the other dialog covers
    // it, and the click is then raised on the element itself instead of at a point on the screen.
    const button = await control(page, name).setVisibility(null).waitHandle();
    await button.evaluate((element) => (element as HTMLElement).click());
  }
  // The dialogs take a press that comes while they fade.
  await expect(async () => {
    // Both steps are repeated together: if "Add" has not come within a second, the press went to a
    // fading dialog, and "Contacts" is pressed again.
    await press(page, "Contacts");
    await control(page, "Add").setTimeout(1000).wait();
  }).toPass();
}

async function becomeContacts(annas: Page, anna: Person, boriss: Page, boris: Person): Promise<void> {
  await press(annas, "Add");
  await control(annas, "Enter a username…").fill(boris.userName);
  await annas.locator(`[data-testid="found-${boris.userName}"] [role=button]`).click();
  await press(annas, "OK");
  await press(annas, "Close");
  // The lookup goes through the row of this one invitation, so another "Accept" on the page cannot
  // be hit.
  await boriss.locator(`[data-testid="invite-${anna.userName}"] ::-p-named(Accept)`).click();
}

async function sendPhoto(page: Page, path: string): Promise<void> {
  await press(page, "Attach");
  // The wait for the chooser starts before the press, since a chooser that opens before anyone
  // listens would be missed.
  const [chooser] = await Promise.all([
    page.waitForFileChooser(),
    press(page, "Photo or video from gallery"),
  ]);
  await chooser.accept([path]);
  // The remove button shows that the app has taken the file in; an earlier "Send" could go out
  // without the photo.
  await control(page, "Remove attachment").wait();
  await press(page, "Send");
}

/** Waits until a clock within the element has come to two seconds. */
const runs = (page: Page, selector: string) =>
  page.waitForFunction(
    (selector) => /00:(0[2-9]|[1-5]\d)/.test(document.querySelector(selector)?.textContent ?? ""),
    {},
    selector,
  );

test("two people sign up in Firefox, send a text, a photo and a voice message, and call each other", async () => {
  test.setTimeout(300_000);
  const backend = await startTestBackend({ pages: ".build/tested", buildValues: { PLATFORM_TEST: "1" } });
  const [annas, boriss] = await Promise.all([openFirefox(), openFirefox()]);
  const [anna, boris] = [newPerson("Anna"), newPerson("Boris")];
  try {
    await Promise.all([signUp(annas, backend, anna), signUp(boriss, backend, boris)]);
    await becomeContacts(annas, anna, boriss, boris);
    await Promise.all([pressText(annas, `@${boris.userName}`), pressText(boriss, `@${anna.userName}`)]);

    await press(annas, "Message");
    await annas.keyboard.type("Hello from Firefox");
    await press(annas, "Send");
    await boriss.locator("::-p-text(Hello from Firefox)").wait();

    const photo = test.info().outputPath("hill.jpg");
    await writeFile(photo, landscapeJpeg());
    await sendPhoto(annas, photo);
    await boriss.locator("[data-testid=media-picture] img").wait();

    await press(annas, "Record voice message");
    await runs(annas, "[role=timer]");
    await press(annas, "Send voice message");
    await press(boriss, "Listen");
    await control(boriss, "Pause").wait();
    // Firefox records WebM, and other phones want the MP4 that the message promises.
    const voice = (await storedFiles(boriss, 8)).find(({ path }) => path.endsWith(".m4a"));
    // An MP4 file carries the letters "ftyp" close to its start, so this looks at the content and
    // not just at the ending of the name. If no .m4a file was stored, voice is undefined and the
    // check fails too.
    expect(voice?.head).toContain("ftyp");

    await press(annas, "Call");
    await press(annas, "Voice call");
    await press(boriss, "Accept");
    // Both clocks must show between 00:02 and 00:59, so a call that connects on one side alone
    // does not pass.
    await Promise.all([annas, boriss].map((page) => runs(page, "[data-testid=active-call]")));
    await press(annas, "End call");
  } catch (error) {
    // The pictures are taken here because the finally block closes the browsers, and the error is
    // thrown on afterwards so that the test still fails.
    await Promise.all(
      [annas, boriss].map((page, index) => page.screenshot({ path: test.info().outputPath(`${index}.png`) })),
    );
    throw error;
  } finally {
    await Promise.all([annas.browser().close(), boriss.browser().close(), backend.stop()]);
  }
});
