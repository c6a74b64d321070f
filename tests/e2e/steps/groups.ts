import type { Locator, Page } from "@playwright/test";
import { expect } from "../fixture";
import { button, field, type Person } from "./account";
import { answerAlert, contactRow } from "./contacts";
import { chooseInChatMenu, composer, holdUntilShown } from "./thread";

/** From anywhere on the main tabs. */
export async function openChats(page: Page): Promise<void> {
  await page
    .getByTestId("tabBar")
    .getByRole("button", { name: /^Chats/ })
    .click();
}

export const chatRows = (page: Page) => page.getByTestId("chatRow").filter({ visible: true });

export function chatRow(page: Page, title: string): Locator {
  return chatRows(page).filter({ has: page.getByText(title, { exact: true }) });
}

export async function chooseInRowMenu(page: Page, title: string, entry: string): Promise<void> {
  await holdUntilShown(chatRow(page, title).getByText(title, { exact: true }), button(page, entry));
  await button(page, entry).click();
  await expect(button(page, entry)).toBeHidden();
}

async function chooseInCreateMenu(page: Page, entry: string): Promise<void> {
  await openChats(page);
  await button(page, "Create").click();
  await button(page, entry).click();
}

/** From anywhere on the main tabs; ends in the group's thread. */
export async function createGroup(page: Page, title: string, members: readonly Person[]): Promise<void> {
  await chooseInCreateMenu(page, "New group");
  await field(page, "Group name").fill(title);
  for (const member of members) await contactRow(page, member).last().click();
  await button(page, "Create").last().click();
  await expect(composer(page)).toBeVisible();
}

/** From anywhere on the main tabs. When the code is good, the group's thread opens. */
export async function submitInvite(page: Page, text: string): Promise<void> {
  await chooseInCreateMenu(page, "Join by link");
  await field(page, "Paste a link or code").fill(text);
  await button(page, "Join").click();
}

/** From the group's thread. The steps below start on the screen that this opens. */
export async function openGroupInfo(page: Page): Promise<void> {
  await chooseInChatMenu(page, "Group info");
  await button(page, "Leave group").click({ trial: true });
}

export const memberRows = (page: Page) => page.getByTestId("groupMember");

export async function chooseInMemberMenu(page: Page, name: string, entry: string): Promise<void> {
  await holdUntilShown(memberRows(page).getByText(name, { exact: true }), button(page, entry));
  await button(page, entry).click();
}

export async function renameGroup(page: Page, title: string): Promise<void> {
  await button(page, "Rename").click();
  await field(page, "Group name").fill(title);
  await button(page, "Save").click();
  await expect(field(page, "Group name")).toBeHidden();
}

export async function showInviteCode(page: Page): Promise<string> {
  await button(page, "Invite link").click();
  return page.getByTestId("inviteCode").innerText();
}

/** Ends on the main tabs. */
export async function leaveGroup(page: Page): Promise<void> {
  await button(page, "Leave group").click();
  await answerAlert(page, "Leave group");
  await expect(page.getByTestId("tabBar")).toBeVisible();
}

/** On the screen that asks where to forward to. Ends in the thread that the messages came from. */
export async function forwardToGroup(page: Page, title: string): Promise<void> {
  await button(page, "Groups").click();
  await chatRow(page, title).click();
  await page.getByRole("button", { name: /^Forward \(1\// }).click();
  await expect(button(page, "Attach")).toBeVisible({ timeout: 60_000 });
  await expect(page.getByPlaceholder("Search chats")).toHaveCount(0);
}
