/*
 * Checks the locks around an account: the phone's screen lock, the app's PIN and the password, and
 * what a deletion leaves behind. Each test signs up its own people and goes through the screens as
 * a user would. Refusals are tested beside the success that belongs to them: a wrong password, PIN
 * or owner fails where the right one passes. What a user cannot do, such as demanding a PIN or
 * ending a wait, goes through the operator's side.
 */
import type { Page } from "@playwright/test";
import { expect, test } from "./fixture";
import {
  button,
  field,
  newPerson,
  signIn,
  signOut,
  signUp,
  submitSignIn,
  typeMailedCode,
} from "./steps/account";
import { answerAlert, meet, openChatWith } from "./steps/contacts";
import { operate } from "./steps/operator";
import { choosePin, openSecurity, PIN, setPin, settingsRow } from "./steps/security";
import { storedInBrowser } from "./steps/storageAudit";
import { message, sendMessage } from "./steps/thread";

// Each of these walks through many screens and restarts the app.
test.slow();

/** Gives the phone a screen lock, and the function that says whether its owner passes it. */
async function addScreenLock(page: Page) {
  // The DevTools protocol of Chromium offers a virtual authenticator, which answers the browser's
  // prompts without a person.
  const session = await page.context().newCDPSession(page);
  await session.send("WebAuthn.enable");
  const { authenticatorId } = await session.send("WebAuthn.addVirtualAuthenticator", {
    options: { protocol: "ctap2", transport: "internal", hasUserVerification: true, isUserVerified: true },
  });
  // Counts a credential made as well as one used. A refused prompt raises neither event, so the
  // number means passes and not attempts.
  let prompts = 0;
  session.on("WebAuthn.credentialAdded", () => prompts++).on("WebAuthn.credentialAsserted", () => prompts++);
  return {
    passed: () => prompts,
    admit: (isUserVerified: boolean) =>
      session.send("WebAuthn.setUserVerified", { authenticatorId, isUserVerified }),
  };
}

test("the security settings open for the phone's owner only", async ({ page, backend }) => {
  const lock = await addScreenLock(page);
  // A WebAuthn credential belongs to a domain name, and a bare IP address is not accepted as one.
  // The sign-up has to happen at this same address, since storage is kept per origin.
  const address = backend.origin.replace("127.0.0.1", "localhost");
  await page.goto(address);
  await signUp(page, backend, newPerson("Anna"));

  // The first prompt makes a credential, and the one after the restart uses it.
  for (const prompts of [1, 2]) {
    await openSecurity(page);
    await expect(settingsRow(page, "Set password")).toBeVisible();
    await button(page, "Back").click();
    await openSecurity(page);
    await expect(settingsRow(page, "Set password")).toBeVisible();
    // The settings are opened twice in each start, but the count goes up by one: 1 in the first
    // start, 2 in the second. Having passed holds until the app restarts.
    expect(lock.passed()).toBe(prompts);
    await page.goto(address);
  }

  await lock.admit(false);
  await button(page, "Settings").click();
  // The panel might flash up between two looks from outside, so an observer in the page notes what
  // was ever seen, and ||= keeps it noted. The handle refers to the living object, so later reads
  // see its changes. It must be in place before Security is pressed.
  const sightings = await page.evaluateHandle(() => {
    const seen = { screen: false, panel: false };
    new MutationObserver(() => {
      seen.screen ||= [...document.querySelectorAll("h1")].some((title) => title.textContent === "Security");
      seen.panel ||= /Set password/.test(document.body.textContent ?? "");
    }).observe(document.body, { childList: true, subtree: true });
    return seen;
  });
  await button(page, "Security").click();
  // The title has to be seen first; otherwise its absence in the next check could just mean that
  // the screen had not opened yet.
  await expect.poll(() => sightings.evaluate(({ screen }) => screen)).toBe(true);
  await expect(page.getByRole("heading", { name: "Security", includeHidden: true })).toHaveCount(0);
  expect(await sightings.jsonValue()).toEqual({ screen: true, panel: false });
});

test("a required PIN blocks the app until it is set, and a forgotten one is removed", async ({
  page,
  backend,
}) => {
  const anna = newPerson("Anna");
  await signUp(page, backend, anna);
  await operate(page, backend, anna, "Require a PIN");
  await expect(field(page, "Create a Zuna PIN")).toBeVisible();
  // The demand has to outlast a restart, and no way past it may be offered.
  await page.reload();
  await expect(field(page, "Create a Zuna PIN")).toBeVisible();
  await expect(button(page, "Later").or(button(page, "Settings"))).toHaveCount(0);
  await choosePin(page, PIN, "Create a Zuna PIN");

  await test.step("by the password, at once", async () => {
    await openSecurity(page);
    await button(page, "Zuna PIN Set").click();
    await button(page, "Forgot PIN").click();
    await expect(page.getByRole("dialog", { name: "Forgot your Zuna PIN?" })).toBeVisible();
    // The wrong guess leaves the dialog open, so the right password goes into the same field.
    // Afterwards a new PIN is chosen, because the next step needs one to forget, and that step
    // goes on from this same screen.
    await field(page, "Account password").fill("a wrong guess");
    await button(page, "Remove Zuna PIN").click();
    await expect(page.getByText("Wrong login or password.")).toBeVisible();
    await field(page, "Account password").fill(anna.password);
    await button(page, "Remove Zuna PIN").click();
    await choosePin(page, "1357");
  });

  await test.step("by a mailed code, after the wait", async () => {
    await button(page, "Zuna PIN Set").click();
    await button(page, "Forgot PIN").click();
    await button(page, "No password? Reset by email").click();
    await answerAlert(page, "Send code");
    await typeMailedCode(page, backend, anna.email);
    await expect(page.getByText("Zuna PIN will be reset")).toBeVisible();
    // The operator's side ends the wait, so the test need not sit through it; the reload then lets
    // the app learn of it.
    await operate(page, backend, anna, "End the wait of the PIN reset");
    await page.reload();
    await openSecurity(page);
    await expect(button(page, "Zuna PIN Not set")).toBeVisible();
  });
});

test("a new password, confirmed by a mailed code, takes the place of the old one", async ({
  page,
  backend,
}) => {
  const anna = newPerson("Anna");
  await signUp(page, backend, anna);
  await openSecurity(page);
  await settingsRow(page, "Set password").click();
  await button(page, "Get code").click();
  await typeMailedCode(page, backend, anna.email);
  await field(page, "Password").fill("battery staple");
  await field(page, "Repeat password").fill("battery staple");
  await button(page, "Set password").click();
  await expect(field(page, "Password")).toHaveCount(0);
  await button(page, "Back").click();

  await signOut(page);
  // The old password is still in anna and must now be refused; the alert is the refusal. The last
  // sign-in swaps just the password and keeps the rest.
  await submitSignIn(page, anna);
  await answerAlert(page, "OK");
  await signIn(page, { ...anna, password: "battery staple" });
});

/** Tells which of these the browser holds: a chat database, its key, and the keys of the encryption. */
async function tracesOnDevice(page: Page): Promise<string[]> {
  // The names are joined into one text, and the set drops repeats. Without a hit, match gives
  // null, from which Set makes an empty set, so a bare browser yields an empty list. Sorting puts
  // chatdb before chats_, whatever order the storage is read in.
  const names = (await storedInBrowser(page)).map(({ name }) => name).join();
  return [...new Set(names.match(/chats_|chatdb|olmpickle|e2ee\./g))].sort();
}

test("a deleted account leaves no history on its phone, and its peer sees it as deleted", async ({
  page,
  backend,
  newPhone,
}) => {
  const peer = await newPhone();
  const { anna, boris } = await meet(page, peer, backend);
  // The deletion below asks for this PIN.
  await setPin(page);
  await openChatWith(page, boris);
  await sendMessage(page, "Farewell");
  await openChatWith(peer, anna);
  await expect(message(peer, "Farewell")).toBeVisible();
  // This address has the same origin and hence the same storage, but does not run the app while
  // that is read.
  await page.goto("/api/health");
  // Finding all four now gives the empty list after the deletion its meaning.
  expect(await tracesOnDevice(page)).toEqual(["chatdb", "chats_", "e2ee.", "olmpickle"]);

  await page.goto("/");
  await openSecurity(page);
  await settingsRow(page, "Delete account").click();
  await expect(button(page, "Next")).toBeDisabled();
  await page.getByRole("checkbox").click();
  await button(page, "Next").click();
  // A wrong PIN must leave the account alone; the same field then takes the right one.
  await field(page, "Zuna PIN").fill("0000");
  await answerAlert(page, "Delete");
  await expect(page.getByRole("alertdialog")).toContainText("Wrong Zuna PIN");
  await answerAlert(page, "OK");
  await field(page, "Zuna PIN").fill(PIN);
  await answerAlert(page, "Delete");

  await expect(page.getByText("The account was deleted.")).toBeVisible();
  await expect.poll(() => tracesOnDevice(page)).toEqual([]);
  await expect(peer.getByText("Account deleted")).toBeVisible();
  await expect(message(peer, "Farewell")).toBeVisible();
  // The answer is the same as for a wrong password, so the sign-in does not tell that there was an
  // account.
  await submitSignIn(page, anna);
  await expect(page.getByRole("alertdialog")).toContainText("Wrong login or password.");
});
