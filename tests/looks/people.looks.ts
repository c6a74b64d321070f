/*
 * Walks through what one person can receive from another and do about it: a notice from the
 * service, reports of a message and of a photo, shared contact cards, and a block. Vera's phone
 * supplies the message, card and photo that the page then works on. The steps share one chat, so
 * the block has to come after everything that needs it.
 */
import { becomeContacts, openChatWith } from "../e2e/steps/contacts";
import { chatRow, openChats } from "../e2e/steps/groups";
import { aPhoto, sendFromGallery, shownPictures } from "../e2e/steps/media";
import { operate } from "../e2e/steps/operator";
import { sendCard } from "../e2e/steps/people";
import { holdUntilShown, sendMessage } from "../e2e/steps/thread";
import { scenes } from "./stage/scenes";

/**
 * The second name in the book is the long one, and it is the one picked for a card below.
 */
const WORDS = {
  ru: {
    book: ["Мама", "Сантехник Аристарх Владиленович", "Юля с работы"],
    offer: "Выигрыш ждёт, пришлите код",
    notice: "**Вход с нового устройства.** Если это были не вы, смените пароль.",
  },
  en: {
    book: ["Mum", "Bartholomew Plumber from upstairs", "Julia at work"],
    offer: "You have won, send the code",
    notice: "**A new device has signed in.** If that was not you, change your password.",
  },
};

scenes("people", async (stage) => {
  const { page, app, backend, language, signUp, bringOn, inEnglish, text, control, press, shoot } = stage;
  const words = WORDS[language];
  const [anna, vera] = await Promise.all([signUp(), bringOn("vera")]);
  await inEnglish(async () => {
    await becomeContacts(page, anna, vera.phone, vera);
    await openChats(page);
  });
  await openChatWith(vera.phone, anna);
  await sendMessage(vera.phone, words.offer);
  await sendCard(vera.phone, anna.name);
  await sendFromGallery(vera.phone, [aPhoto("prize.jpg")]);

  await operate(page, backend, anna, "Send a notice", words.notice);
  await page.getByTestId("serviceRow").click();
  await shoot("serviceChat", page.getByTestId("message-list"));
  await press("common.back");

  // The function runs inside the app and cannot see this scope, so the names travel as an
  // argument. Both the permission and the book are set before the contact sheet is opened.
  await app.evaluate(({ testPlatform }, names) => {
    testPlatform.permissions.set("READ_CONTACTS", "granted");
    // The index is the last digit: the first name gets a number ending in 60, the second one in
    // 61.
    const number = (index: number) => [`+7 900 123-45-6${index}`];
    testPlatform.phoneBook.set(
      names.map((givenName, index) => ({
        givenName,
        familyName: "",
        displayName: "",
        phoneNumbers: number(index),
      })),
    );
  }, words.book);
  await chatRow(page, vera.name).click();
  await shownPictures(page).waitFor({ state: "attached" });

  // Opens the menu by a long hold, then goes as far as the chosen reason. The callers go on from
  // the form, so they can stop at different steps for their shots.
  async function startReport(target: Parameters<typeof holdUntilShown>[0]) {
    await holdUntilShown(target, page.getByTestId("message-menu"));
    await press("report.action", "report.reason.copyright");
  }
  await startReport(page.getByTestId("message-list").getByText(words.offer));
  await shoot("reportForm", "report.copyrightHint");
  // The block is declined here and after the second report, because the chat is still needed for
  // the cards.
  await press("report.next", "report.confirm.send", "report.blockOffer.skip");
  // The first report was shot at its form; this one passes the form and is shot at the
  // confirmation and at the offer to block.
  await startReport(page.getByTestId("media-box"));
  await press("report.next");
  await shoot("reportConfirmation", "report.confirm.title");
  await press("report.confirm.send");
  await shoot("blockOffer", "report.blockOffer.text");
  await press("report.blockOffer.skip");
  await shoot("veils", page.getByTestId("blurred-media"));

  // The sheet is used twice: once for Vera, who is a contact in the app, and once for a name from
  // the phone's book.
  await press("chats.attach.open", "chats.attach.contact");
  await shoot("contactSheet", "chats.contactPick.bookSection");
  await page.getByTestId("contactPickList").getByText(vera.name).click();
  await press("chats.attach.open", "chats.attach.contact");
  await page.getByTestId("contactPickList").getByText(words.book[1]!).click();
  await shoot("cards", control("button", "chats.contactBubble.addToContacts"));

  // Since the earlier reports the photo is found by its veil, no longer as a media box. This third
  // report accepts the block, which fills the list shot at the end.
  await startReport(page.getByTestId("blurred-media"));
  await press("report.next", "report.confirm.send", "report.blockOffer.confirm");
  // Going back while the offer is still up could act on the offer instead of the chat.
  await page.getByText(text("report.blockOffer.text")).waitFor({ state: "detached" });
  await press("common.back");
  await press("tabs.settings", "settings.privacy.title", "settings.blocked.title");
  await shoot("blocked", control("button", "contacts.unblock"));
});
