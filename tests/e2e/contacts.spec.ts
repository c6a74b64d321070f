import type { Page } from "@playwright/test";
import { expect, test } from "./fixture";
import { button, newPerson, signUp } from "./steps/account";
import {
  acceptInvitation,
  answerAlert,
  becomeContacts,
  contactRow,
  invite,
  longPress,
  openContacts,
} from "./steps/contacts";

// Each test signs up two people before it begins.
test.slow();

/** Playwright has no swipe, so the finger goes over the browser's own protocol. */
async function pullDown(page: Page): Promise<void> {
  const browser = await page.context().newCDPSession(page);
  const touch = (type: "touchStart" | "touchMove" | "touchEnd", y?: number) =>
    browser.send("Input.dispatchTouchEvent", { type, touchPoints: y === undefined ? [] : [{ x: 200, y }] });
  await touch("touchStart", 300);
  for (const y of [340, 400, 460, 520]) await touch("touchMove", y);
  await touch("touchEnd");
}

test("two people find each other, stay contacts over a restart, and part", async ({
  page,
  newPhone,
  backend,
}) => {
  const [anna, boris] = [newPerson("Anna"), newPerson("Boris")];
  const borisPhone = await newPhone();
  await signUp(page, backend, anna);
  await signUp(borisPhone, backend, boris);

  await invite(page, boris);
  await button(page, "Sent 1").click();
  await expect(page.getByText("Pending")).toBeVisible();
  await expect(button(borisPhone, "Contacts")).toContainText("1");

  await acceptInvitation(borisPhone, anna);
  await expect(page.getByText("Pending")).toBeHidden();
  await expect(contactRow(page, boris)).toBeVisible();

  await page.route("**/api/contacts.*", (route) => route.abort());
  await page.reload();
  await openContacts(page);
  await expect(contactRow(page, boris)).toBeVisible();
  await pullDown(page);
  await expect(page.getByRole("alertdialog")).toContainText("Could not load contacts");
  await answerAlert(page, "OK");
  await page.unrouteAll();
  await pullDown(page);
  await expect(page.getByText("Could not load contacts")).toBeHidden();

  await longPress(contactRow(page, boris));
  await answerAlert(page, "Remove from contacts");
  await answerAlert(page, "Delete");
  await expect(page.getByText("No contacts yet")).toBeVisible();
  await expect(borisPhone.getByText("No contacts yet")).toBeVisible();
});

test("a user's card blocks, unblocks and follows what the other side does", async ({
  page,
  newPhone,
  backend,
}) => {
  const [anna, boris] = [newPerson("Anna"), newPerson("Boris")];
  const borisPhone = await newPhone();
  await signUp(page, backend, anna);
  await signUp(borisPhone, backend, boris);
  await becomeContacts(page, anna, borisPhone, boris);

  await button(page, boris.name).click();
  await expect(page.getByText("In your contacts")).toBeVisible();
  await button(page, "Block").click();
  await answerAlert(page, "Block");
  await expect(borisPhone.getByText("No contacts yet")).toBeVisible();

  await button(page, "Unblock").click();
  await expect(button(page, "Send invitation")).toBeEnabled();
  await invite(borisPhone, anna);
  await button(page, "Accept request").click();
  await expect(button(page, "Message")).toBeVisible();
  await expect(contactRow(borisPhone, anna)).toBeVisible();
});
