/*
 * Takes the pictures of a group call among three people, and of a second call that comes in
 * meanwhile. The page belongs to Anna, who starts the first call, while Boris and Vera decline,
 * join and leave on their own phones to bring about each state. The order matters throughout: a
 * picture shows who is in the call at that moment, and the last person to leave ends it.
 */
import { button } from "../e2e/steps/account";
import { contactRow, invite } from "../e2e/steps/contacts";
import { joinFromBar } from "../e2e/steps/groupCalls";
import { chatRow, createGroup, openChats } from "../e2e/steps/groups";
import { leaveThread } from "../e2e/steps/thread";
import { scenes } from "./stage/scenes";

const TITLES = {
  ru: { group: "Поход на майские праздники", other: "Семья" },
  en: { group: "The long weekend in the hills", other: "Family" },
};

scenes("groupCalls", async ({ page, language, signUp, bringOn, inEnglish, control, press, shoot }) => {
  const titles = TITLES[language];
  // One at a time: on a busy machine three first starts at once leave the backend no time to answer.
  const anna = await signUp();
  const boris = await bringOn("boris");
  const vera = await bringOn("vera");
  await press("tabs.contacts");
  for (const contact of [boris, vera]) {
    await invite(contact.phone, anna);
    await press("contacts.accept");
    await contactRow(page, contact).waitFor();
  }
  // The helpers look for English words, so both making the group and leaving its thread run inside
  // inEnglish.
  await inEnglish(() => createGroup(page, titles.group, [boris, vera]).then(() => leaveThread(page)));
  await chatRow(page, titles.group).click();

  await press("groupCall.start");
  await shoot("start", "groupCall.startQuiet");
  await press("groupCall.pick");
  await button(page, boris.name).last().click();
  await shoot("pick", "groupCall.startPickTitle");
  await press("groupCall.ringSelected");
  await shoot("alone", page.getByTestId("group-call"));

  // Boris declines before the list of participants is opened, since its picture waits for the
  // declined mark.
  await button(boris.phone, "Decline").click();
  await openChats(vera.phone);
  await chatRow(vera.phone, titles.group).click();
  await joinFromBar(vera.phone);
  await press("groupCall.participants");
  await shoot("participants", "groupCall.invite.declined");
  await page.keyboard.press("Escape");

  await openChats(boris.phone);
  await chatRow(boris.phone, titles.group).click();
  await joinFromBar(boris.phone);
  // Boris and Anna press their microphone buttons, and Vera's is left alone; the pictures below
  // wait until her tile is the speaking one.
  await button(boris.phone, "Microphone").click();
  await press("call.mic");
  // The names only label the pictures. They have to follow the order in which the button switches
  // the layouts, beginning with the one shown at the start.
  for (const layout of ["grid", "stage", "list"]) {
    await shoot(layout, page.getByTestId("speaking-tile").getByText(vera.name));
    await press("groupCall.layout.switch");
  }

  await button(boris.phone, "End call").click();
  await leaveThread(boris.phone);
  await createGroup(boris.phone, titles.other, [anna]);
  await button(boris.phone, "Call").click();
  // The number counts the others in the group: Anna alone here, and two people when Vera calls the
  // first group below.
  await button(boris.phone, "Call everyone (1)").click();
  await shoot("banner", "groupCall.bannerGo");
  await press("call.decline", "call.hangup");
  await page.getByRole("alertdialog").waitFor();
  await press("groupCall.leave");
  await page.getByTestId("group-call").waitFor({ state: "detached" });
  // Vera is still in the call, so the chat offers Anna a way to join again. Once Vera hangs up,
  // nobody is left and the call shows as ended.
  await shoot("running", control("button", "groupCall.join"));
  await button(vera.phone, "End call").click();
  await shoot("ended", "groupCall.bubble.ended");

  await button(vera.phone, "Call").click();
  await button(vera.phone, "Call everyone (2)").click();
  await shoot("incoming", "groupCall.incomingEyebrow");
});
