import type { Page } from "@playwright/test";
import type { TestBackend } from "../support/backend";
import { expect, test } from "./fixture";
import { button, newPerson, signUp } from "./steps/account";
import { answerAlert, becomeContacts, openChatWith } from "./steps/contacts";
import {
  chooseInChatMenu,
  chooseInMessageMenu,
  composer,
  editMessage,
  leaveThread,
  message,
  pinForAll,
  pinnedBar,
  replyTo,
  searchInChat,
  sendMessage,
} from "./steps/thread";

/** Two new contacts, of whom Anna has the empty chat open. */
async function meet(annas: Page, boriss: Page, backend: TestBackend) {
  const [anna, boris] = [newPerson("Anna"), newPerson("Boris")];
  await Promise.all([signUp(annas, backend, anna), signUp(boriss, backend, boris)]);
  await becomeContacts(annas, anna, boriss, boris);
  await openChatWith(annas, boris);
  return { anna, boris };
}

test("two people write, reply, edit, react, pin and delete", async ({ page: annas, newPhone, backend }) => {
  test.slow();
  const boriss = await newPhone();
  const { anna, boris } = await meet(annas, boriss, backend);

  await test.step("a message arrives, and counts as read only once it is seen", async () => {
    await sendMessage(annas, "Lunch at noon?");
    await expect(annas.getByTestId("ticks-delivered")).toBeVisible();
    await openChatWith(boriss, anna);
    await expect(message(boriss, "Lunch at noon?")).toBeVisible();
    await expect(boriss.getByText("Unread messages")).toBeVisible();
    await expect(annas.getByTestId("ticks-read")).toBeVisible();
  });

  await test.step("a reply is announced by the typing line, and leads back to its message", async () => {
    await composer(boriss).fill("Su");
    await expect(annas.getByText("typing")).toBeVisible();
    await replyTo(boriss, "Lunch at noon?", "Sure");
    await expect(boriss.getByText("Unread messages")).toBeHidden();
    await message(annas, "Sure").getByTestId("reply-quote").click();
    await expect(annas.getByTestId("highlighted-row")).toContainText("Lunch at noon?");
    await expect(annas.getByText("typing")).toBeHidden();
  });

  await test.step("an edit, a reaction and a pin reach the other side", async () => {
    await editMessage(annas, "Lunch at noon?", "**Lunch at one?**");
    const edited = message(boriss, "Lunch at one?");
    await expect(edited).toContainText("edited");
    await expect(edited.getByText("Lunch at one?")).toHaveCSS("font-weight", "700");
    await chooseInMessageMenu(boriss, "Lunch at one?", "👍");
    await expect(button(annas, "👍 1")).toBeVisible();
    await pinForAll(annas, "Sure");
    await expect(pinnedBar(boriss, "Sure")).toBeVisible();
  });

  await test.step("a deletion is for both or for one", async () => {
    await sendMessage(annas, "Wrong chat");
    await sendMessage(annas, "See you");
    await expect(message(boriss, "Wrong chat")).toBeVisible();
    await chooseInMessageMenu(annas, "Wrong chat", "Delete for everyone");
    await expect(boriss.getByTestId("message-list").getByText("Message deleted")).toBeVisible();
    await chooseInMessageMenu(boriss, "See you", "Delete for me");
    await expect(message(boriss, "See you")).toBeHidden();
  });

  await test.step("all of it is there after a restart", async () => {
    await annas.reload();
    await openChatWith(annas, boris);
    await expect(message(annas, "Lunch at one?").getByRole("button", { name: "👍 1" })).toBeVisible();
    await expect(message(annas, "See you")).toBeVisible();
    await expect(message(annas, "Wrong chat")).toBeHidden();
    await expect(pinnedBar(annas, "Sure")).toBeVisible();
  });

  await test.step("blocking closes the composer on both sides", async () => {
    await chooseInChatMenu(annas, "Block");
    await answerAlert(annas, "Block");
    await expect(button(annas, "Unblock")).toBeVisible();
    await expect(composer(annas)).toBeHidden();
    await expect(composer(boriss)).toBeHidden();
  });
});

test("a long chat opens at its first unread message, and the search walks its hits", async ({
  page: annas,
  newPhone,
  backend,
}) => {
  test.slow();
  const boriss = await newPhone();
  const { anna } = await meet(annas, boriss, backend);
  const line = (n: number) => `${n % 16 === 0 ? "Harbour" : "Line"} ${n}`;
  for (let n = 0; n <= 33; n++) await sendMessage(annas, line(n));
  await expect(message(annas, line(33)).getByTestId("ticks-delivered")).toBeVisible();

  await openChatWith(boriss, anna);
  await expect(boriss.getByText("Unread messages")).toBeInViewport();
  await expect(message(boriss, line(0))).toBeInViewport();
  await expect(button(boriss, "To the latest messages")).toBeVisible();
  await expect(message(annas, line(33)).getByTestId("ticks-delivered")).toBeVisible();

  await searchInChat(boriss, "harbour");
  for (const [position, n] of [32, 16, 0].entries()) {
    if (position > 0) await button(boriss, "Older").click();
    await expect(boriss.getByText(`${position + 1} of 3`)).toBeVisible();
    await expect(boriss.getByTestId("highlighted-row")).toContainText(line(n));
    await expect(boriss.getByTestId("highlighted-row")).toBeInViewport();
  }

  await button(boriss, "Back").click();
  await expect(composer(boriss)).toBeVisible();
  await button(boriss, "To the latest messages").click();
  await expect(message(annas, line(33)).getByTestId("ticks-read")).toBeVisible();
  await leaveThread(boriss);
});
