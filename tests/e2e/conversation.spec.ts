/*
 * Tells one long story on two phones, later three, and looks at each event from the side that did
 * not cause it. The steps build on one another: messages, edits and deletions made early are
 * looked up again after a reload at the end, so a changed text or a new message in the middle can
 * break a later step. Steps also inherit the screen the last one left open. A wrapper around the
 * test steps keeps a numbered series of pictures of Anna's and Boris's phones.
 */
import { rm } from "node:fs/promises";
import type { Page } from "@playwright/test";
import { expect, test } from "./fixture";
import { button, field, newPerson, signUp } from "./steps/account";
import { acceptInvitation, becomeContacts, contactRow, invite, openChatWith } from "./steps/contacts";
import {
  chatRow,
  chatRows,
  chooseInMemberMenu,
  createGroup,
  leaveGroup,
  memberRows,
  openChats,
  openGroupInfo,
} from "./steps/groups";
import {
  chooseInMessageMenu,
  composer,
  editMessage,
  leaveThread,
  message,
  pinForAll,
  pinnedBar,
  replyTo,
  sendMessage,
} from "./steps/thread";

const PICTURES = ".build/journey";

/** Makes named steps, each of which ends with a picture of every phone. */
function picturedSteps(phones: Record<string, Page>) {
  // Shared by all the steps that one call makes, so the numbers run on through the test.
  let count = 0;
  return (title: string, body: () => Promise<void>) =>
    test.step(title, async () => {
      await body();
      // The number goes up after the body has passed, so a failing step leaves no picture. The
      // first step, "both sign up", gives 01-both-sign-up.anna.png and 01-both-sign-up.boris.png;
      // the padding keeps the files in order when sorted by name.
      const stem = `${String(++count).padStart(2, "0")}-${title.toLowerCase().replace(/\W+/g, "-")}`;
      for (const [owner, page] of Object.entries(phones)) {
        await page.screenshot({
          path: `${PICTURES}/${stem}.${owner}.png`,
          scale: "css",
          animations: "disabled",
        });
      }
    });
}

const deletedNote = (page: Page) => page.getByTestId("message-list").getByText("Message deleted");

test("two people meet, write, and find it all again", async ({ page: annas, newPhone, backend }) => {
  test.setTimeout(360_000);
  // Pictures of an earlier run would mix with the new ones if a step was renamed. With force, a
  // folder that is not there is no error.
  await rm(PICTURES, { recursive: true, force: true });
  const [anna, boris, vera] = [newPerson("Anna"), newPerson("Boris"), newPerson("Vera")];
  const boriss = await newPhone();
  // The phones to be pictured are fixed here, so Vera's, which opens much later, is not among
  // them.
  const step = picturedSteps({ anna: annas, boris: boriss });

  await step("both sign up", async () => {
    await Promise.all([signUp(annas, backend, anna), signUp(boriss, backend, boris)]);
    for (const page of [annas, boriss]) await expect(page.getByText("No chats yet")).toBeVisible();
  });

  await step("Anna finds Boris by user name", () => invite(annas, boris));

  await step("Boris accepts the invitation", async () => {
    await acceptInvitation(boriss, anna);
    await expect(contactRow(annas, boris)).toBeVisible();
  });

  await step("Anna writes with formatting", async () => {
    await openChatWith(annas, boris);
    await sendMessage(annas, "Lunch at **noon**?");
    await expect(message(annas, "Lunch at noon?").getByTestId("ticks-delivered")).toBeVisible();
    await openChats(boriss);
    // The row's text runs together: the message without its stars, then a 1 at the very end while
    // Boris has one message unread.
    await expect(chatRow(boriss, "Anna")).toHaveText(/Lunch at noon\?1$/);
  });

  await step("Boris reads it and writes back", async () => {
    await chatRow(boriss, "Anna").click();
    // The exact match picks the element that holds "noon" and nothing else, so the weight is that
    // of the formatted word and not of the whole message.
    await expect(message(boriss, "Lunch at noon?").getByText("noon", { exact: true })).toHaveCSS(
      "font-weight",
      "700",
    );
    await expect(boriss.getByText("Unread messages")).toBeVisible();
    await sendMessage(boriss, "I am __starving__");
    // Writing an answer is what takes the divider away; opening the chat alone left it there.
    await expect(boriss.getByText("Unread messages")).toBeHidden();
    await expect(message(annas, "I am starving").getByText("starving", { exact: true })).toHaveCSS(
      "font-style",
      "italic",
    );
  });

  await step("a reply leads back to its message", async () => {
    await replyTo(boriss, "Lunch at noon?", "At the harbour");
    await message(annas, "At the harbour").getByTestId("reply-quote").click();
    await expect(annas.getByTestId("highlighted-row")).toContainText("Lunch at noon?");
  });

  await step("an edit", async () => {
    // From here on the message has to be looked up by its new text.
    await editMessage(annas, "Lunch at noon?", "Lunch at **one**?");
    await expect(message(boriss, "Lunch at one?")).toContainText("edited");
  });

  await step("a reaction", async () => {
    await chooseInMessageMenu(boriss, "Lunch at one?", "👍");
    await expect(message(annas, "Lunch at one?").getByRole("button", { name: "👍 1" })).toBeVisible();
  });

  await step("a deletion for both and one for Boris alone", async () => {
    await sendMessage(annas, "Wrong chat");
    await sendMessage(annas, "See you");
    // Without this wait the check below that the message is hidden could pass merely because it
    // had not arrived yet.
    await expect(message(boriss, "Wrong chat")).toBeVisible();
    await chooseInMessageMenu(annas, "Wrong chat", "Delete for everyone");
    await expect(deletedNote(boriss)).toBeVisible();
    await expect(message(boriss, "Wrong chat")).toBeHidden();
    // Anna's copy stays, which the last step relies on.
    await chooseInMessageMenu(boriss, "See you", "Delete for me");
    await expect(message(boriss, "See you")).toBeHidden();
  });

  await step("a pin", async () => {
    await pinForAll(annas, "At the harbour");
    await expect(pinnedBar(boriss, "At the harbour")).toBeVisible();
  });

  await step("the ticks tell delivered from read", async () => {
    // With the chat open on Boris's phone the message would be read at once, and the delivered
    // state could be missed.
    await leaveThread(boriss);
    await sendMessage(annas, "Bring a coat");
    await expect(message(annas, "Bring a coat").getByTestId("ticks-delivered")).toBeVisible();
    await chatRow(boriss, "Anna").click();
    await expect(message(annas, "Bring a coat").getByTestId("ticks-read")).toBeVisible();
  });

  await step("the typing line", async () => {
    // The text is filled in but not sent, which is enough for Anna to see the typing line. The
    // next step sends a message and expects the line to go.
    await composer(boriss).fill("Will d");
    await expect(annas.getByText("typing")).toBeVisible();
  });

  await step("Anna finds a message by search", async () => {
    await sendMessage(boriss, "Will do");
    await expect(message(annas, "Will do")).toBeVisible();
    await expect(annas.getByText("typing")).toBeHidden();
    await leaveThread(annas);
    await openChats(annas);
    await button(annas, "Search").click();
    await field(annas, "Chats, contacts, messages").fill("harb");
    // A list with one pattern also demands that there is exactly one hit.
    await expect(annas.getByTestId("messageHit")).toHaveText([/At the harbour/]);
  });

  await step("the hit opens the chat at its message", async () => {
    await annas.getByTestId("messageHit").click();
    await expect(annas.getByTestId("highlighted-row")).toContainText("At the harbour");
    // A trial click runs the checks for a click without making it, so this proves that the
    // composer can be reached and nothing covers it.
    await composer(annas).click({ trial: true });
  });

  await step("Anna makes a group of three", async () => {
    const veras = await newPhone();
    await signUp(veras, backend, vera);
    // Anna's chat was opened from a search hit, so the search is still there once she leaves the
    // chat and has to be closed as well.
    await Promise.all([leaveThread(annas), leaveThread(boriss)]);
    await button(annas, "Close search").click();
    await becomeContacts(annas, anna, veras, vera);
    await createGroup(annas, "Lunch club", [boris, vera]);
    await sendMessage(annas, "Vera joins us");
    await openChats(veras);
    for (const page of [boriss, veras]) await chatRow(page, "Lunch club").click();
    await sendMessage(veras, "Hello, both");
    // Anna wrote before the other two had opened the group and Vera wrote after, so both ways of
    // receiving are covered on three phones.
    for (const page of [annas, boriss, veras]) {
      await expect(message(page, "Vera joins us")).toBeVisible();
      await expect(message(page, "Hello, both")).toBeVisible();
    }
  });

  await step("Anna hands the group over and leaves it", async () => {
    // Boris's group page stays open for the whole step, so his new right and the smaller member
    // count must show up on it live.
    await Promise.all([openGroupInfo(annas), openGroupInfo(boriss)]);
    await expect(memberRows(boriss)).toHaveCount(3);
    await chooseInMemberMenu(annas, "Boris", "Make admin");
    // Anna leaves only once the right has reached Boris's phone.
    await expect(button(boriss, "Rename")).toBeVisible();
    await leaveGroup(annas);
    await expect(chatRows(annas)).toHaveText([/Boris/]);
    await expect(memberRows(boriss)).toHaveCount(2);
  });

  await step("the chats are there after a reload", async () => {
    await Promise.all([annas.reload(), boriss.reload()]);
    // The pattern ends right after the message, so a number of unread messages behind it would
    // fail the test.
    await expect(chatRows(annas)).toHaveText([/Boris.*Will do$/]);
    // The order counts too: the group, which was written in last, stands above the chat with Anna.
    await expect(chatRows(boriss)).toHaveText([/Lunch club/, /Anna.*Will do$/]);
    await chatRow(boriss, "Lunch club").click();
    await expect(message(boriss, "Hello, both")).toBeVisible();
    await leaveThread(boriss);
  });

  await step("and so is all that was said", async () => {
    await Promise.all([chatRow(annas, "Boris").click(), chatRow(boriss, "Anna").click()]);
    // Holds for both sides alike: the edit with its formatting, the reaction, the quote, the pin
    // and the note of the deletion.
    for (const page of [annas, boriss]) {
      const edited = message(page, "Lunch at one?");
      await expect(edited).toContainText("edited");
      await expect(edited.getByText("one", { exact: true })).toHaveCSS("font-weight", "700");
      await expect(edited.getByRole("button", { name: "👍 1" })).toBeVisible();
      await expect(message(page, "At the harbour").getByTestId("reply-quote")).toBeVisible();
      await expect(pinnedBar(page, "At the harbour")).toBeVisible();
      await expect(deletedNote(page)).toBeVisible();
      await expect(message(page, "Wrong chat")).toBeHidden();
    }
    // The two phones differ here on purpose, as Boris deleted this message for himself alone.
    // Anna's still shows that he had read it.
    await expect(message(annas, "See you").getByTestId("ticks-read")).toBeVisible();
    await expect(message(boriss, "See you")).toBeHidden();
  });
});
