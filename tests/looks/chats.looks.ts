/*
 * Takes the pictures of contacts, groups, the chat list, search and sharing in one continuous
 * story. Later pictures need what earlier steps left behind: the accepted contacts become members
 * of the group, and the message sent from Vera's phone fills the list and is found again by the
 * search. The visible words come from the table for the current language, while the helpers press
 * controls by their translation keys.
 */
import { button } from "../e2e/steps/account";
import { contactRow, invite, openChatWith } from "../e2e/steps/contacts";
import { chatRow } from "../e2e/steps/groups";
import { holdUntilShown, sendMessage } from "../e2e/steps/thread";
import { scenes } from "./stage/scenes";

/**
 * In both languages the query must occur within the message, or the search picture would wait for
 * a hit that never comes: "вокзал" is the beginning of "вокзала", and "station" stands in the
 * message as it is.
 */
const WORDS = {
  ru: {
    group: "Поход на майские праздники",
    message: "Билеты взял, встречаемся у вокзала в девять",
    query: "вокзал",
  },
  en: {
    group: "The long weekend in the hills",
    message: "Got the tickets, meet at the station at nine",
    query: "station",
  },
};

scenes("chats", async ({ page, app, language, signUp, bringOn, control, press, shoot }) => {
  const words = WORDS[language];
  // One at a time: on a busy machine three first starts at once leave the backend no time to answer.
  const anna = await signUp();
  const boris = await bringOn("boris");
  const vera = await bringOn("vera");
  const back = () => page.keyboard.press("Escape");

  await press("tabs.contacts");
  await shoot("noContacts", "contacts.findByUsername");
  await press("contacts.add");
  await control("textbox", "contacts.searchUsernamePlaceholder").fill(vera.userName);
  await shoot("findContact", page.getByText(vera.name));
  await back();

  await invite(boris.phone, anna);
  await press("contacts.accept");
  await invite(vera.phone, anna);
  // This picture needs the second invitation still open, so it is accepted only after the shot.
  await shoot("contacts", page.getByTestId(`invite-${vera.userName}`));
  await press("contacts.accept");
  await contactRow(page, vera).waitFor();

  await press("tabs.chats", "chats.menu.open");
  await shoot("createMenu", "chats.newGroup");
  await press("chats.joinByLink");
  await shoot("joinGroup", control("button", "chats.join"));
  await press("common.back", "chats.menu.open", "chats.newGroup");
  await control("textbox", "chats.groupTitlePlaceholder").fill(words.group);
  for (const member of [boris, vera]) await contactRow(page, member).last().click();
  await shoot("newGroup", "chats.createGroup");
  await press("chats.createGroup", "chats.menu.more", "chats.groupInfo", "chats.inviteLink");
  await shoot("groupInfo", page.getByTestId("inviteCode"));
  await press("common.back");
  // Going back twice in a row could press the button of the screen that is just leaving, so the
  // invite code must be gone first.
  await page.getByTestId("inviteCode").waitFor({ state: "detached" });
  await press("common.back");

  await openChatWith(vera.phone, anna);
  await sendMessage(vera.phone, words.message);
  await shoot("list", page.getByText(words.message));
  await holdUntilShown(chatRow(page, words.group).getByText(words.group), control("button", "chats.pin.pin"));
  await shoot("rowMenu", "chats.pin.pin");
  await press("chats.pin.pin");

  await button(page, vera.name).last().click();
  await shoot("userCard", page.getByText(`@${vera.userName}`).filter({ visible: true }));
  await press("common.back", "chats.search.open");
  await page.getByRole("textbox").fill(words.query);
  await shoot("search", page.getByTestId("messageHit"));

  await app.evaluate(({ testPlatform }, text) => {
    const share = { consumePendingShare: async () => ({ text }), clearShared: async () => undefined };
    testPlatform.native.set("ShareIntent", share);
    return testPlatform.links.open("zuna://share");
  }, words.message);
  await shoot("sharePicker", "share.pickChat");
});
