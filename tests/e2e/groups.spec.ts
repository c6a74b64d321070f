/*
 * Follows groups and the chat list through several phones at once. An action on one phone is
 * mostly checked on another that is already open, so the tests also show that changes arrive
 * without a reload. Each step relies on the members, names and panels the earlier ones left
 * behind, and the second test reloads the page to see what was kept.
 */
import { expect, test } from "./fixture";
import { button, field, newPerson, signUp } from "./steps/account";
import { answerAlert, becomeContacts, meet, openChatWith } from "./steps/contacts";
import {
  chatRow,
  chatRows,
  chooseInMemberMenu,
  chooseInRowMenu,
  createGroup,
  leaveGroup,
  memberRows,
  openChats,
  openGroupInfo,
  renameGroup,
  showInviteCode,
  submitInvite,
} from "./steps/groups";
import { leaveThread, message, sendMessage } from "./steps/thread";

test("a group is made, renamed, joined by invite and left", async ({ page, newPhone, backend }) => {
  test.slow();
  const [anna, boris, vera] = [newPerson("Anna"), newPerson("Boris"), newPerson("Vera")];
  const [borisPage, veraPage] = [await newPhone(), await newPhone()];
  await Promise.all([
    signUp(page, backend, anna),
    signUp(borisPage, backend, boris),
    signUp(veraPage, backend, vera),
  ]);
  // Only Anna and Boris become contacts, so Vera has to come in by the invite code.
  await becomeContacts(page, anna, borisPage, boris);

  // The name is typed with spaces around it and looked up below without them.
  await createGroup(page, "  Hiking ", [boris]);
  await openChats(borisPage);
  await expect(chatRow(borisPage, "Hiking")).toBeVisible();

  await openGroupInfo(page);
  await renameGroup(page, "Mountains");
  await expect(chatRow(borisPage, "Mountains")).toBeVisible();

  // Kept from before the reset, so that Vera can try it and be turned away with an alert.
  const oldCode = await showInviteCode(page);
  await button(page, "Reset link").click();
  await answerAlert(page, "Reset link");
  await expect(page.getByTestId("inviteCode")).not.toHaveText(oldCode);

  await submitInvite(veraPage, oldCode);
  await answerAlert(veraPage, "OK");
  // The new code is pasted inside a sentence, and the field has to find it there.
  await field(veraPage, "Paste a link or code").fill(`Invite code: ${await showInviteCode(page)}`);
  await button(veraPage, "Join").click();
  await sendMessage(veraPage, "Hello, everybody");
  // Anna's group info has stayed open and must count Vera by itself.
  await expect(memberRows(page)).toHaveCount(3);

  await chatRow(borisPage, "Mountains").click();
  await expect(message(borisPage, "Hello, everybody")).toBeVisible();
  await openGroupInfo(borisPage);
  // Anna made the group; Boris, an ordinary member, is offered no renaming.
  await expect(button(borisPage, "Rename")).toBeHidden();
  await leaveGroup(borisPage);
  await expect(borisPage.getByText("No chats yet")).toBeVisible();
  await expect(memberRows(page)).toHaveCount(2);

  await openGroupInfo(veraPage);
  await chooseInMemberMenu(page, "Vera", "Remove from group");
  await expect(veraPage.getByText("No chats yet")).toBeVisible();
});

test("the list pins, mutes and finds, and remembers after a restart", async ({ page, newPhone, backend }) => {
  test.slow();
  const borisPage = await newPhone();
  const { anna, boris } = await meet(page, borisPage, backend);
  await createGroup(page, "Hiking", [boris]);
  await leaveThread(page);

  await openChatWith(borisPage, anna);
  await sendMessage(borisPage, "Привет с моря");
  // Boris's chat has the newest message and comes first. The 1 right after the text is the unread
  // count.
  await expect(chatRows(page)).toHaveText([/Boris.*Привет с моря1$/, /Hiking/]);

  await chooseInRowMenu(page, "Hiking", "Pin chat");
  // The pin outranks the newer message in Boris's chat.
  await expect(chatRows(page)).toHaveText([/Hiking/, /Boris/]);

  await chatRow(page, "Boris").getByRole("button", { name: "Boris", exact: true }).click();
  await button(page, "Mute").click();
  await button(page, "For 1 hour").click();
  await expect(page.getByText(/^Muted until/)).toBeVisible();

  await page.reload();
  await expect(chatRow(page, "Hiking").getByLabel("Pinned")).toBeVisible();
  await expect(chatRow(page, "Boris").getByLabel("Muted")).toBeVisible();

  await button(page, "Search").click();
  await expect(page.getByTestId("tabBar")).toBeHidden();
  // Latin letters have to find the message written in Cyrillic.
  await field(page, "Chats, contacts, messages").fill("privet");
  await page.getByTestId("messageHit").click();
  await expect(message(page, "Привет с моря")).toBeVisible();
});
