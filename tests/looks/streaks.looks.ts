/*
 * Plays two walks and has their scenes inspected and pictured: one through a streak of days
 * between two people, the other through adding a phone number. Each step starts where the one
 * before it left the app, so no step can be moved or dropped alone. Within a walk a scene's name
 * must stay unique, for a second `shoot` under the same name would overwrite the first one's
 * pictures.
 */
import { button } from "../e2e/steps/account";
import { invite, openChatWith } from "../e2e/steps/contacts";
import { operate } from "../e2e/steps/operator";
import { message, sendMessage } from "../e2e/steps/thread";
import { scenes } from "./stage/scenes";

scenes("streaks", async ({ page, backend, signUp, bringOn, control, press, shoot }) => {
  const [anna, boris] = await Promise.all([signUp(), bringOn("boris")]);
  const letDayPass = () => operate(page, backend, anna, "Let a day pass", boris.userName);
  await invite(boris.phone, anna);
  await press("tabs.contacts", "contacts.accept");
  // Anna's phone is not in English here, so she opens the chat by a name that holds no words of
  // the app.
  await button(page, `${boris.name} @${boris.userName}`).click();
  await openChatWith(boris.phone, anna);
  for (const day of ["1", "2", "3"]) {
    await sendMessage(boris.phone, `${day}?`);
    await control("textbox", "chats.messagePlaceholder").fill(day);
    await press("chats.send");
    // Both messages must have arrived before the day ends, so that each of the three days has one
    // from either side.
    await Promise.all([message(boris.phone, day).waitFor(), message(page, `${day}?`).waitFor()]);
    await letDayPass();
  }

  await press("chats.menu.more", "streak.menu");
  await shoot("styles", "streak.card.best");
  await page.getByTestId("streak-style-pet_fox_f").scrollIntoViewIfNeeded();
  await shoot("pets", "streak.style.petsFemale");
  await page.getByTestId("streak-style-fire").click();
  // Two days without a message follow the three that had them, and the last scene then waits for
  // the button that restores the streak.
  await letDayPass();
  await letDayPass();
  await press("common.back", "tabs.chats");
  await page.getByTestId("chatRow").getByTestId("streak-indicator").click();
  await shoot("broken", "streak.restore.button");
});

scenes("phoneNumber", async ({ page, signUp, control, text, press, shoot }) => {
  // Finds the text anywhere in a button's name, where `control` wants it at the beginning.
  const method = (key: Parameters<typeof text>[0]) => page.getByRole("button", { name: text(key) });
  await signUp();
  await press("tabs.settings", "profile.edit", "profile.phone.add");
  await control("textbox", "profile.phone.screen.numberPlaceholder").fill("+79161234567");
  await shoot("number", "profile.phone.screen.enterText");
  // The country's name is matched in both languages, as it does not come from the app's texts by a
  // key.
  await page.getByRole("button", { name: /^(Russia|Россия)$/ }).click();
  // A dialling code reads the same in both languages.
  await shoot("countries", page.getByText("+93", { exact: true }));
  await press("common.back", "profile.phone.screen.next");
  await shoot("methods", "profile.phone.choose.sms");
  await method("profile.phone.choose.sms").first().click();
  await shoot("code", "profile.phone.screen.codeTitle");
  await press("profile.phone.chooseOther");
  await method("profile.phone.choose.incomingCall").first().click();
  await shoot("call", "profile.waitingCall");
  await press("profile.phone.chooseOther", "profile.phone.choose.sms");
  await shoot("payment", "profile.phone.payment.paidHint");
});
