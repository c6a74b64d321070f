/*
 * Plays one long walk through a direct chat, its menus and search, then a group, and last a
 * message that cannot be sent. Anna's phone is the one pictured; Vera's supplies the reaction, the
 * reply and the greeting that Anna's screen shows. Steps shared with the browser tests run inside
 * `inEnglish` where they look for the app's words on Anna's phone, and the rest of her walk uses
 * text keys or test ids. The connection is cut at the very end, and nothing restores it.
 */
import { becomeContacts, openChatWith } from "../e2e/steps/contacts";
import { chatRow, createGroup, openChats } from "../e2e/steps/groups";
import {
  chooseInMessageMenu,
  leaveThread,
  message,
  openMessageMenu,
  pinForAll,
  replyTo,
  sendMessage,
} from "../e2e/steps/thread";
import { scenes } from "./stage/scenes";

/**
 * What the people write is in the language of the pictures. The answer has bold marks and a link,
 * so that the scenes show both.
 */
const WORDS = {
  ru: {
    question: "Где встречаемся?",
    answer: "У вокзала, **ровно в девять**. Карта: https://example.com/map",
    short: "Да",
    group: "Поход на майские праздники",
    greeting: "Всем привет! Палатка у меня есть",
  },
  en: {
    question: "Where do we meet?",
    answer: "At the station, **nine sharp**. Map: https://example.com/map",
    short: "Yes",
    group: "The long weekend in the hills",
    greeting: "Hello, all! I have a tent",
  },
};

scenes("thread", async (stage) => {
  const { page, backend, language, signUp, bringOn, inEnglish, text, control, press, shoot } = stage;
  const words = WORDS[language];
  // One at a time: on a busy machine three first starts at once leave the backend no time to answer.
  const anna = await signUp();
  const boris = await bringOn("boris");
  const vera = await bringOn("vera");
  const input = page.getByTestId("composer-input");
  const back = () => page.keyboard.press("Escape");

  await inEnglish(async () => {
    for (const other of [boris, vera]) await becomeContacts(page, anna, other.phone, other);
    await createGroup(page, words.group, [boris, vera]);
    await sendMessage(page, words.question);
    await leaveThread(page);
    await openChatWith(page, vera);
    await sendMessage(page, words.question);
    await pinForAll(page, words.question);
    await leaveThread(page);
    // Ends on the list of chats, where the rows that the walk clicks next are found.
    await openChats(page);
  });
  // The other phones speak English throughout, so steps on them need no `inEnglish`.
  await openChatWith(vera.phone, anna);
  await chooseInMessageMenu(vera.phone, words.question, "👍");
  await replyTo(vera.phone, words.question, words.answer);

  await chatRow(page, vera.name).click();
  // Vera's reply is the last thing she did here, so its quote shows that her part has arrived.
  await shoot("direct", page.getByTestId("reply-quote"));
  await openMessageMenu(page, words.question);
  await shoot("messageMenu", "chats.actions.copy");
  await press("chats.reply.action");
  await input.fill(words.answer);
  // Selects text from the end of the draft backwards, for the formatting menu to work on.
  await page.keyboard.press("Shift+Home");
  await press("chats.format.open");
  await shoot("formatting", "chats.format.bold");
  await input.fill("");
  await press("chats.emoji.open");
  await shoot("emoji", page.getByTestId("emoji-list"));
  await back();
  await press("chats.menu.more");
  await shoot("chatMenu", "chats.menu.clearChat");
  await press("chats.search.menu");
  await control("textbox", "chats.search.placeholder").fill(words.question);
  await shoot("search", page.getByTestId("highlighted-row"));
  await back();
  // The composer is back only when the search has closed; until then the next press could meet the
  // wrong screen.
  await input.waitFor();
  await press("common.back");

  await leaveThread(vera.phone);
  await openChats(vera.phone);
  await chatRow(vera.phone, words.group).click();
  await sendMessage(vera.phone, words.greeting);
  await chatRow(page, words.group).click();
  await message(page, words.greeting).waitFor();
  // A lone "@" brings up the people who can be mentioned, and Vera's button is the sign that they
  // are there.
  await input.fill("@");
  await shoot("group", page.getByRole("button", { name: `@${vera.userName}` }));
  // This draft waits in the composer while the readers are shown, and is sent only after the
  // connection is cut.
  await input.fill(words.short);
  await openMessageMenu(page, words.question);
  await press("chats.whoRead");
  await shoot("readers", page.getByText(text("chats.deliveredTo")));
  await back();

  // The page is offline before `cutHub` runs, so it cannot connect again afterwards.
  await page.context().setOffline(true);
  await backend.cutHub();
  await press("chats.send");
  // The message is tried again for a minute.
  await control("button", "chats.actions.retrySend").waitFor({ timeout: 90_000 });
  await shoot("offline", control("button", "chats.actions.retrySend"));
});
