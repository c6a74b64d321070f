/*
 * Checks which of several questions has the screen when they meet: a sign-in on another phone, an
 * open window or alert, a pressed notification, or the card about the phone book. A second phone
 * tries to take over the account to raise the question, and the first phone answers it or loses
 * the account. Much of what is checked is that something underneath waits, comes back or
 * disappears with its account.
 */
import { expect, test } from "./fixture";
import { button, field, newPerson, openProfile, signUp, submitSignUp } from "./steps/account";
import { answerAlert, meet, openChatWith } from "./steps/contacts";
import { askToBecomePrimary } from "./steps/devices";
import { expectNotifications, pressNotification, visibilityOf } from "./steps/notifications";
import { operate } from "./steps/operator";
import { answerDisclosure } from "./steps/people";
import { openBackup } from "./steps/security";
import { sendMessage } from "./steps/thread";

// A screen that slides away would pass for one that stays.
test.use({ reducedMotion: "reduce" });

test("a stranger's phone is asked about until the owner answers", async ({ page, backend, newPhone }) => {
  test.setTimeout(240_000);
  const [borisPhone, strangersPhone] = [await newPhone(), await newPhone()];
  const { anna } = await meet(page, borisPhone, backend);
  await openChatWith(borisPhone, anna);
  const question = page.getByText("Signing in on another phone?");
  const { hide, show } = visibilityOf(page);

  await test.step("a pressed notification opens its chat beneath the question", async () => {
    // The sign-out window is opened only to be in the way; the question has to replace it.
    const openWindow = page.getByText("Your chats will stay on this device");
    await openProfile(page);
    await button(page, "Sign out").click();
    await expect(openWindow).toBeVisible();
    // The page counts as hidden before the question and the message arrive, so both have to show
    // up as notifications.
    await hide();
    await askToBecomePrimary(strangersPhone, anna);
    await expect(question).toBeVisible();
    await expect(openWindow).toBeHidden();
    await sendMessage(borisPhone, "Look at this");
    await expectNotifications(page, [{ title: "Boris" }, { title: "Sign-in on another phone" }]);
    await pressNotification(page, "Boris");
    await show();
    // The question covers the chat, so the field is looked for among hidden elements and only has
    // to be attached.
    await expect(page.getByRole("textbox", { name: "Message", includeHidden: true })).toBeAttached();
    await expect(question).toBeVisible();
  });

  await test.step("a start without a network asks later", async () => {
    // The first two requests fail and later ones go through, so the question can appear only if
    // the page asks again after a failed start.
    await page.route("**/api/account.getPrimarySwitch", (route) => route.abort(), { times: 2 });
    await page.reload();
    await button(page, "It’s not me").click();
    await answerAlert(page, "It’s not me");
    await expect(strangersPhone.getByText(/^The sign-in on this phone was declined/)).toBeVisible();
  });
});

test("an alert goes with the account that it asks about", async ({ page, backend, newPhone }) => {
  const anna = newPerson("Anna");
  await signUp(page, backend, anna);
  await openBackup(page);
  await button(page, "Back up now").click();
  // Opens the alert and leaves it unanswered, so that it is still there when the account goes to
  // the other phone.
  await button(page, "Delete").click();
  await expect(page.getByRole("alertdialog")).toBeVisible();
  const nextPhone = await newPhone();
  await askToBecomePrimary(nextPhone, anna);
  await operate(nextPhone, backend, anna, "End the wait of the new phone");
  await expect(field(page, "Login")).toBeVisible();
  // The login screen is already visible at this point, so an alert still found would have outlived
  // its account.
  await expect(page.getByRole("alertdialog")).toHaveCount(0);
});

test.describe("with a phone book", () => {
  test.use({ hasPhoneBook: true });

  test("the card over it waits until a stranger's phone has been answered for", async ({
    page,
    backend,
    newPhone,
  }) => {
    const anna = newPerson("Anna");
    await submitSignUp(page, backend, anna);
    const card = page.getByRole("dialog", { name: "Access to contacts" });
    await expect(card).toBeVisible({ timeout: 60_000 });
    await askToBecomePrimary(await newPhone(), anna);
    // The card gives way to the question without being answered, and has to return once the
    // question is settled.
    await expect(card).toHaveCount(0);
    await button(page, "It’s not me").click();
    await answerAlert(page, "It’s not me");
    await button(page, "Done").click();
    await expect(card).toBeVisible();
  });

  test("the boxes for a PIN take the keys once the card over them has gone", async ({ page, backend }) => {
    await submitSignUp(page, backend, newPerson("Anna"));
    // Only attached, not visible, because the card still lies over the boxes.
    await expect(page.getByText("Create a Zuna PIN")).toBeAttached({ timeout: 60_000 });
    await answerDisclosure(page, "Not now");
    // Nothing is clicked in between, so the focus must move to the boxes by itself when the card
    // closes.
    await expect(field(page, "Create a Zuna PIN")).toBeFocused();
  });
});
