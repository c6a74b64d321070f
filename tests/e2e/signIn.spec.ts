/*
 * Walks through the ways into an account: signing up, signing in, recovering a password, and
 * coming through a provider. Accounts that must exist beforehand are made directly against the
 * backend, without the interface, and the page then starts signed out. Many steps type into
 * whatever has the focus instead of choosing a field, so they also check that the focus moves on
 * by itself. The tests end on the welcome screen or the main tabs, apart from those about the
 * language and the legal documents, which stay signed out.
 */
import type { Page } from "@playwright/test";
import type { TestBackend } from "../support/backend";
import { emailOf, PASSWORD, signUp as signUpOnWire } from "../support/wireClient";
import { expect, test } from "./fixture";
import {
  button,
  closeWelcome,
  expectSignedIn,
  expectWelcome,
  field,
  giveConsents,
  newPerson,
  type Person,
  signUp,
  typeMailedCode,
} from "./steps/account";
import { signInOnNewPhone } from "./steps/devices";

/** An account that was opened on a phone which has signed out since. */
async function existingPerson(backend: TestBackend, pin?: string): Promise<Person> {
  // Only the names come from `newPerson`. The address and password returned below are those of the
  // wire client, because it was given nothing but the user name and registered the account with
  // its own.
  const { name, userName } = newPerson("Anna");
  const { call } = await signUpOnWire(backend, userName);
  // The PIN is set before logging out, while the session of `call` still stands.
  if (pin) await call("account.setPin", { pin });
  await call("auth.logOut");
  return { name, userName, email: emailOf(userName), password: PASSWORD };
}

async function closeAlert(page: Page, text: string | RegExp): Promise<void> {
  await expect(page.getByRole("alertdialog")).toContainText(text);
  await page.keyboard.press("Escape");
  // Waiting for the alert to go keeps the next keystrokes from landing in it.
  await expect(page.getByRole("alertdialog")).toBeHidden();
}

/** Types into whatever has the focus, and presses Enter after each text. */
async function enter(page: Page, ...texts: string[]): Promise<void> {
  // Enter has to move the focus to the next field, or submit after the last one; otherwise the
  // following text would be added to the same field.
  for (const text of texts) {
    await page.keyboard.type(text);
    await page.keyboard.press("Enter");
  }
}

/**
 * Ends when the provider's form has been sent. What comes next depends on `account`: an address
 * that already belongs to somebody leads to linking, a new name to choosing a user name.
 */
async function answerProvider(page: Page, provider: string, account: string): Promise<void> {
  await page.goto("/");
  await button(page, `Sign in with ${provider}`).click();
  await field(page, "Account name").fill(account);
  await page.keyboard.press("Enter");
}

test("signs up with the mailed code, is welcomed once, and stays signed in", async ({ page, backend }) => {
  await signUp(page, backend, newPerson("Anna"));
  await page.reload();
  await expectSignedIn(page);
  await expect(page.getByText("Welcome to Zuna")).toBeHidden();
});

test("signs up by keyboard alone, past a forgotten consent and a wrong code", async ({ page, backend }) => {
  const { name, userName, email, password } = newPerson("Boris");
  await page.goto("/");
  await page.getByRole("tab", { name: "Sign up" }).press("Enter");
  await page.keyboard.press("Tab");
  // Enter in the password field submits the form while both boxes are still empty, which brings up
  // the reminder.
  await enter(page, name, userName, email, password);
  await expect(page.getByText("Check both boxes to continue")).toBeVisible();

  // Past the eye of the password, over both boxes, to the button.
  for (const key of ["Tab", "Tab", "Space", "Tab", "Space", "Tab", "Enter"]) await page.keyboard.press(key);
  // The code is typed without choosing a field, so the focus has to be there first.
  await expect(field(page, "Verification code")).toBeFocused();
  const code = await backend.latestCode(email);
  // The typed code is wrong whatever was mailed: for 123456 it is 000000, and for 000000 it is
  // 111111.
  await page.keyboard.type(code === "000000" ? "111111" : "000000");
  await closeAlert(page, "Wrong code");
  // No field is chosen again, so this works only if closing the alert leaves the focus in an
  // emptied code field.
  await page.keyboard.type(code);
  await expectWelcome(page);
});

test("refuses a wrong password, and keeps the form for the right one", async ({ page, backend }) => {
  const anna = await existingPerson(backend);
  await page.goto("/");
  await field(page, "Login").tap();
  // The spaces around the address stay in the form until the end, and signing in succeeds with
  // them. The one after the password makes it wrong.
  await enter(page, ` ${anna.email} `, `${anna.password} `);
  await closeAlert(page, "Sign-in error");

  // The form has kept its texts and the focus is still in the password, so one Backspace removes
  // the extra space and leaves the right password.
  await page.keyboard.press("Backspace");
  await page.keyboard.press("Enter");
  await expectSignedIn(page);
});

test("recovers a password, which then signs in on another phone", async ({ page, backend, newPhone }) => {
  // The new password overrides the one from the account, so `anna` holds what the recovery sets
  // and what the other phone then signs in with.
  const anna = { ...(await existingPerson(backend)), password: "battery staple" };
  await page.goto("/");
  await field(page, "Login").fill(anna.email);
  await button(page, "Can’t sign in?").tap();
  // The address typed as login is carried over to the recovery form.
  await expect(field(page, "Account email")).toHaveValue(anna.email);
  await button(page, "Get code").tap();
  await typeMailedCode(page, backend, anna.email);
  await expect(field(page, "Repeat password")).toBeVisible();
  await enter(page, anna.password, anna.password);
  await expectSignedIn(page);

  await signInOnNewPhone(await newPhone(), backend, anna);
  // The first phone, still signed in, is told of the sign-in on the second.
  await expect(page.getByRole("alert").filter({ hasText: "another phone" })).toBeVisible();
});

test("asks for the account's PIN before a recovery signs in", async ({ page, backend }) => {
  const anna = await existingPerson(backend, "2468");
  await page.goto("/");
  await button(page, "Can’t sign in?").tap();
  await expect(field(page, "Account email")).toBeFocused();
  await enter(page, anna.email);
  await typeMailedCode(page, backend, anna.email);
  await expect(field(page, "Repeat password")).toBeVisible();
  await enter(page, "battery staple", "battery staple");

  await expect(field(page, "Zuna PIN")).toBeFocused();
  // A wrong PIN leaves the focus in place, so the right one can be typed directly afterwards.
  await enter(page, "1357");
  await expect(page.getByRole("alert")).toContainText("Wrong Zuna PIN");
  await enter(page, "2468");
  await expectSignedIn(page);
});

test("opens an account through a provider, under a name that is free", async ({ page, backend }) => {
  const taken = await existingPerson(backend);
  await answerProvider(page, "Yandex", newPerson("Vera").userName);
  await field(page, "Username").fill(taken.userName);
  // The exact match keeps a longer text that merely contains the word from counting.
  await expect(page.getByText("taken", { exact: true })).toBeVisible();
  await giveConsents(page);

  // A second call gives a new random ending, so this name is free, unlike the one above.
  await field(page, "Username").fill(newPerson("Vera").userName);
  await expect(page.getByText("available", { exact: true })).toBeVisible();
  await button(page, "Continue").click();
  await expectWelcome(page);
  await closeWelcome(page);
});

test("links a provider to the account with the same address by a mailed code", async ({ page, backend }) => {
  const anna = await existingPerson(backend);
  await answerProvider(page, "VK ID", anna.email);
  // The address given to the provider is the one of Anna's account, so no second account is
  // opened; the code mailed there confirms the link.
  await expect(page.getByText(`Found the account @${anna.userName}`)).toBeVisible();
  await typeMailedCode(page, backend, anna.email);
  await expectSignedIn(page);
});

test("finishes a sign-in in the browser on a phone without Google's services", async ({ page, context }) => {
  await page.goto("/");
  await expect(button(page, "Sign in with Google")).toBeVisible();
  // Passed as text, the expression is evaluated in the page, where `testPlatform` lives. It must
  // run after the page has loaded and before the button is pressed.
  await page.evaluate(`testPlatform.native.set("HmsAvailability", null)`);
  // The wait is on the context, since the sign-in opens a page of its own, and it starts before
  // the click so that the event is not missed.
  const opened = context.waitForEvent("page");
  await button(page, "Sign in with Google").click();
  await expect(page.getByText("Continue signing in with Google")).toBeVisible();

  const browser = await opened;
  await browser.getByRole("textbox").fill(newPerson("Gleb").userName);
  await browser.getByRole("button", { name: "Continue" }).click();

  // The app's own page has been waiting behind the browser and goes on to the user name when it is
  // in front again.
  await page.bringToFront();
  await expect(page.getByRole("heading", { name: "Choose a username" })).toBeVisible();
  await giveConsents(page);
  await button(page, "Continue").click();
  await expectWelcome(page);
  await closeWelcome(page);
});

test("changes language and theme before signing in, and keeps both", async ({ page }) => {
  await page.goto("/");
  await button(page, "Theme: System").tap();
  await button(page, "Language: EN").tap();
  await button(page, "Русский").tap();
  await expect(field(page, "Логин")).toBeVisible();

  await page.reload();
  // One tap moved the theme from System to light. The reloaded page shows that in Russian, so both
  // choices were kept.
  await expect(button(page, "Тема: Светлая")).toBeVisible();
});

test("opens a legal document from the keyboard without ticking its box", async ({ page }) => {
  await page.goto("/");
  await expect(field(page, "Login")).toBeVisible();
  await page.evaluate(`testPlatform.build.set("TERMS_URL", "https://zuna.test/{lang}/terms")`);
  // The route is set on the context because the document opens in a new page. It is answered here,
  // so no request goes out to that host.
  await page.context().route("https://zuna.test/**", (route) => route.fulfill({ body: "Terms" }));
  await page.getByRole("tab", { name: "Sign up" }).tap();

  const opened = page.context().waitForEvent("page");
  await page.getByRole("link", { name: "Terms of Use" }).press("Enter");
  // The `{lang}` in the address has been replaced by `en`, the language of the form.
  await expect(await opened).toHaveURL("https://zuna.test/en/terms");
  await expect(page.getByRole("checkbox", { name: /^I accept/ })).not.toBeChecked();
});
