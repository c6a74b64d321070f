/*
 * Covers what happens when one account meets a second device: a linked tablet, a console sign-in
 * approved from the phone, and a move of the account to another phone. Every device is a browser
 * page of its own, and codes pass between them either as a screenshot held before a fake camera or
 * as typed text. Messages written before a device joined prove that the history came over, and
 * those written afterwards prove that it can take part. The last test also moves the backend's
 * clock.
 */
import type { Page } from "@playwright/test";
import { DAY_MS } from "../../backend/core/time";
import type { TestBackend } from "../support/backend";
import { expect } from "./fixture";
import {
  button,
  expectSignedIn,
  field,
  newPerson,
  signUp,
  submitSignIn,
  typeMailedCode,
} from "./steps/account";
import { testWithCamera as test } from "./steps/camera";
import { answerAlert, meet, openChatWith } from "./steps/contacts";
import { askToBecomePrimary, openConsole, openDevices, openTablet } from "./steps/devices";
import { operate } from "./steps/operator";
import { leaveThread, message, sendMessage } from "./steps/thread";

/** A device that joins makes its keys and its database first, which takes long on a busy machine. */
const SLOW = { timeout: 60_000 };

test.describe.configure({ timeout: 300_000 });
// The last test shifts the clock of the backend, and without this reset the shift could reach the
// tests that follow.
test.afterEach(({ backend }) => backend.shiftClock(0));

/** Anna has written one message to Boris. She is left on the main tabs, and he in their chat. */
async function annaWithHistory(phone: Page, borisPhone: Page, backend: TestBackend) {
  const { anna, boris } = await meet(phone, borisPhone, backend);
  await openChatWith(phone, boris);
  await sendMessage(phone, "from the first phone");
  await openChatWith(borisPhone, anna);
  // Waits for the message to arrive, so that later checks on other devices start from a finished
  // exchange.
  await expect(message(borisPhone, "from the first phone")).toBeVisible();
  await leaveThread(phone);
  return { anna, boris };
}

test("a tablet is linked by a scan of its screen, gets the history, writes, and is unlinked", async ({
  page,
  backend,
  newPhone,
  camera,
}) => {
  const borisPhone = await newPhone();
  const { boris } = await annaWithHistory(page, borisPhone, backend);
  await openDevices(page);
  await button(page, "Link device").click();

  const tablet = await newPhone();
  await openTablet(tablet);
  // The picture is put before the camera first, so that the scanner finds the code as soon as it
  // opens.
  await camera.pointAt(await tablet.screenshot());
  await button(page, "Scan QR code").click();
  await expect(page.getByRole("heading", { name: /^Link .*tablet\?$/ })).toBeVisible();
  await button(page, "Link").click();
  await expect(page.getByText("Done: the device is linked and your chats have been sent.")).toBeVisible(SLOW);

  await expect(tablet.getByRole("alertdialog")).toContainText("Your chats are here", SLOW);
  await answerAlert(tablet, "OK");
  await openChatWith(tablet, boris);
  // Sent before the tablet was linked, so it can only be here as part of the history.
  await expect(message(tablet, "from the first phone")).toBeVisible();
  await sendMessage(tablet, "from the tablet");
  await expect(message(borisPhone, "from the tablet")).toBeVisible();

  await button(page, "Done").click();
  await button(page, "Unlink").click();
  await answerAlert(page, "Unlink");
  await expect(page.getByText("Linked device · tablet")).toHaveCount(0);
  // The tablet is not touched: being unlinked must bring it back to its first screen by itself.
  await expect(tablet.getByRole("heading", { name: "Sign in with your phone" })).toBeVisible();
});

test("a tablet gets its chats although the phone was closed while it sent them", async ({
  page,
  backend,
  newPhone,
}) => {
  await signUp(page, backend, newPerson("Anna"));
  const tablet = await newPhone();
  const code = await openTablet(tablet);
  await openDevices(page);
  await button(page, "Link device").click();
  await field(page, "Code from the device screen").fill(code);
  await button(page, "Continue").click();
  // A handler that does nothing leaves the request hanging, so the upload neither succeeds nor
  // fails. It applies once, and the attempt after the reload gets through.
  await page.route("**/blob/*", () => {}, { times: 1 });
  // Starts to listen before the click that leads to the upload, and is awaited after it.
  const upload = page.waitForRequest("**/blob/*", SLOW);
  await button(page, "Link").click();
  await upload;

  // Cuts the phone off in the middle of sending. Nothing is clicked afterwards, so it has to take
  // up the transfer on its own.
  await page.reload();
  await expect(tablet.getByRole("alertdialog")).toContainText("Your chats are here", SLOW);
});

test("a sign-in to the console is approved by its code, and only by an administrator", async ({
  page,
  backend,
  camera,
}) => {
  const anna = newPerson("Anna");
  await signUp(page, backend, anna);
  await openDevices(page);
  const { tab, code } = await openConsole(page);

  await camera.pointAt(await tab.screenshot());
  await button(page, "Link device").click();
  await button(page, "Scan QR code").click();
  // The code itself is read correctly; it is Anna's role that stops the sign-in.
  await expect(page.getByText("Your administrator role does not allow this.")).toBeVisible();
  await button(page, "Close").click();

  await operate(page, backend, anna, "Make an administrator");
  // The page is not reloaded, so the new role has to reach the open app.
  await expect(page.getByText("The same scanner signs you in to the admin console")).toBeVisible();
  await button(page, "Link device").click();
  // Typed the way a person might, in small letters and with spaces: AB-CD would go in as ab cd. It
  // is the code that was refused before, so a refusal must not use it up.
  await field(page, "Code from the device screen").fill(code.toLowerCase().replaceAll("-", " "));
  await button(page, "Continue").click();
  await expect(page.getByText("IP: 127.0.0.1")).toBeVisible();
  await button(page, "Sign in").click();
  await expect(page.getByText("Sign-in approved")).toBeVisible();
  await expect(tab.getByRole("status")).toContainText(`Approved by Anna @${anna.userName}`);
});

test("the account moves with its chats, another switch is denied, and a third completes by its wait", async ({
  page: first,
  backend,
  newPhone,
}) => {
  const [borisPhone, second] = [await newPhone(), await newPhone()];
  const { anna, boris } = await annaWithHistory(first, borisPhone, backend);

  await test.step("the chats move, under one safety code", async () => {
    await askToBecomePrimary(second, anna);
    const safetyCodeOn = (phone: Page) => phone.getByText(/^\d{3} \d{3}$/);
    // The code on the second phone is read once, and the first must come to show the same two
    // groups of three digits.
    await expect(safetyCodeOn(first)).toHaveText(await safetyCodeOn(second).innerText());
    await button(first, "Move chats").click();
    // The old phone is signed out by the move, and tells why.
    await expect(first.getByText(/^You signed in to Zuna on another phone/)).toBeVisible(SLOW);

    await expect(second.getByRole("alertdialog")).toContainText("This phone is now primary", SLOW);
    await answerAlert(second, "OK");
    await expectSignedIn(second);
    await openChatWith(second, boris);
    await expect(message(second, "from the first phone")).toBeVisible();
    // Boris has done nothing about the move, and yet his message must find the new phone.
    await sendMessage(borisPhone, "to the second phone");
    await expect(message(second, "to the second phone")).toBeVisible();
  });

  await test.step("a denial voids the password, which is set anew", async () => {
    // The parts are swapped now: the first phone is the one asking, and the second holds the
    // account.
    await askToBecomePrimary(first, anna);
    await button(second, "It’s not me").click();
    await answerAlert(second, "It’s not me");
    await expect(first.getByText(/^The sign-in on this phone was declined/)).toBeVisible();

    await button(second, "Set Zuna password").click();
    await button(second, "Get code").click();
    await typeMailedCode(second, backend, anna.email);
    await field(second, "Password").fill("battery staple");
    await field(second, "Repeat password").fill("battery staple");
    await button(second, "Set password").click();
    // The chat that was open before the denial is there again, so the new password has cost no
    // messages.
    await expect(message(second, "to the second phone")).toBeVisible();

    // This person still carries the old password, so the sign-in ends in an alert.
    await submitSignIn(first, anna);
    await answerAlert(first, "OK");
  });

  await test.step("the wait brings the account back to the first phone, which has watched it end", async () => {
    // The object from the start is never changed, so the new password is laid over a copy of it.
    await askToBecomePrimary(first, { ...anna, password: "battery staple" });
    // Lets a day pass on the backend at once. Nobody has answered on the second phone, so the
    // switch completes through the wait and not by consent.
    await backend.shiftClock(DAY_MS);
    await expectSignedIn(first);
    await expect(second.getByText(/^You signed in to Zuna on another phone/)).toBeVisible();
    await openChatWith(first, boris);
    await sendMessage(first, "back on the first phone");
    await expect(message(borisPhone, "back on the first phone")).toBeVisible();
  });
});
