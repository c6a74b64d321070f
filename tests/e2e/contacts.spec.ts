/*
 * Drives several browser pages as phones against one backend and checks that a contact looks right
 * on both sides. An action on one phone is followed by an expectation on the other, which must
 * change without a reload there. The shared steps do the clicking, so a test body reads as the
 * order of events, and each stage needs the one before it. The last test uses a single page and
 * lets the other people act over the wire.
 */
import type { Page } from "@playwright/test";
import { signUp as signUpOnWire } from "../support/wireClient";
import { expect, test } from "./fixture";
import { button, newPerson, signUp } from "./steps/account";
import { acceptInvitation, answerAlert, contactRow, invite, meet, openContacts } from "./steps/contacts";
import { swipe } from "./steps/fingers";
import { holdUntilShown } from "./steps/thread";

/**
 * Moves the finger 220 pixels down in a straight line, which the contact list takes as a pull to
 * refresh.
 */
const pullDown = (page: Page) => swipe(page, { x: 200, y: 300 }, { x: 200, y: 520 });

// Each test signs up two people before it begins.
test.slow();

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
  // Nothing is touched on Boris's phone: the count has to arrive by itself.
  await expect(button(borisPhone, "Contacts")).toContainText("1");

  await acceptInvitation(borisPhone, anna);
  await expect(page.getByText("Pending")).toBeHidden();
  await expect(contactRow(page, boris)).toBeVisible();

  // Set before the reload, so that the row seen after it can only come from what the phone has
  // stored.
  await page.route("**/api/contacts.*", (route) => route.abort());
  await page.reload();
  await openContacts(page);
  await expect(contactRow(page, boris)).toBeVisible();
  await pullDown(page);
  await expect(page.getByRole("alertdialog")).toContainText("Could not load contacts");
  await answerAlert(page, "OK");
  await page.unrouteAll();
  // The wait starts together with the pull, since a quick answer could be missed if it were
  // awaited afterwards.
  const [answer] = await Promise.all([page.waitForResponse("**/api/contacts.*"), pullDown(page)]);
  // "Not modified" is an answer too: the app may have asked by itself just before.
  expect(answer.status()).toBeLessThan(400);

  await holdUntilShown(contactRow(page, boris), button(page, "Remove from contacts"));
  // The first answer brings up a second question, and "Delete" confirms it.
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
  const borisPhone = await newPhone();
  const { anna, boris } = await meet(page, borisPhone, backend);

  await button(page, boris.name).click();
  await expect(page.getByText("In your contacts")).toBeVisible();
  await button(page, "Block").click();
  await answerAlert(page, "Block");
  await expect(borisPhone.getByText("No contacts yet")).toBeVisible();

  await button(page, "Unblock").click();
  // Unblocking does not bring the contact back, so the card offers an invitation again.
  await expect(button(page, "Send invitation")).toBeEnabled();
  await invite(borisPhone, anna);
  // Anna's card has stayed open since the block, and has to turn Boris's request into this button
  // by itself.
  await button(page, "Accept request").click();
  await expect(button(page, "Message")).toBeVisible();
  await expect(contactRow(borisPhone, anna)).toBeVisible();
});

test("a phone on its side scrolls to the way to the contacts, and shows them below two banners", async ({
  page,
  backend,
}) => {
  const anna = newPerson("Anna");
  await signUp(page, backend, anna);
  await button(page, "Calls").click();
  await page.setViewportSize({ width: 740, height: 360 });
  // The wheel scrolls whatever lies under the pointer, so the pointer is first put over the page's
  // content.
  await page.getByText("No calls yet").hover();
  await page.mouse.wheel(0, 300);
  await expect(button(page, "Go to contacts")).toBeInViewport({ ratio: 1 });
  await button(page, "Go to contacts").click();

  // Makes a person without a page who asks Anna to be a contact. The result spreads Anna's fields
  // to fill in the rest of a person, while the name and user name are the newcomer's, both the
  // same string.
  const askAnna = async (name: string) => {
    const { userName, call } = await signUpOnWire(backend, newPerson(name).userName);
    const { users } = await call("contacts.search", { q: anna.userName, limit: 1 });
    await call("contacts.addContact", { id: { type: "inputUser", userId: users[0]!.id } });
    return { ...anna, name: userName, userName };
  };
  const boris = await askAnna("Boris");
  await acceptInvitation(page, boris);
  // Gleb's request stays unanswered, so its banner still takes up room above the row of the
  // accepted contact.
  await askAnna("Gleb");
  await expect(page.getByText("Contact request")).toBeAttached();
  await expect(contactRow(page, boris)).toBeInViewport({ ratio: 1 });
});
