import type { Locator, Page } from "@playwright/test";
import type { TestBackend } from "../../support/backend";
import { expect } from "../fixture";
import { button, field, newPerson, type Person, signUp } from "./account";

/** From anywhere on the main tabs. */
export async function openContacts(page: Page): Promise<void> {
  await button(page, "Contacts").click();
}

/** The row of a contact, or of a sent request on its tab. A press on a contact's opens the chat. */
export function contactRow(page: Page, { name, userName }: Person): Locator {
  return button(page, `${name} @${userName}`);
}

export function answerAlert(page: Page, answer: string): Promise<void> {
  return page.getByRole("alertdialog").getByRole("button", { name: answer, exact: true }).click();
}

/** Finds the person by user name and invites them. Ends on the Contacts tab. */
export async function invite(page: Page, { userName }: Person): Promise<void> {
  await openContacts(page);
  await button(page, "Add").click();
  await field(page, "Enter a username…").fill(userName);
  await page.getByTestId(`found-${userName}`).getByRole("button", { name: "Add" }).click();
  await expect(page.getByText(`Invitation sent to @${userName}`)).toBeVisible();
  await answerAlert(page, "OK");
  await button(page, "Close").click();
}

/** Waits for the request, which must be the only one or the pinned one. Ends on the Contacts tab. */
export async function acceptInvitation(page: Page, from: Person): Promise<void> {
  await openContacts(page);
  await page.getByTestId(`invite-${from.userName}`).getByRole("button", { name: "Accept" }).click();
  await expect(contactRow(page, from)).toBeVisible();
}

/** Both phones end on the Contacts tab, each showing the other. */
export async function becomeContacts(
  page: Page,
  person: Person,
  otherPage: Page,
  other: Person,
): Promise<void> {
  await invite(page, other);
  await acceptInvitation(otherPage, person);
  await expect(contactRow(page, other)).toBeVisible();
}

/** Signs both up on fresh pages and makes them contacts. Both phones end on the Contacts tab. */
export async function meet(annas: Page, boriss: Page, backend: TestBackend) {
  const [anna, boris] = [newPerson("Anna"), newPerson("Boris")];
  await Promise.all([signUp(annas, backend, anna), signUp(boriss, backend, boris)]);
  await becomeContacts(annas, anna, boriss, boris);
  return { anna, boris };
}

/** From anywhere on the main tabs. */
export async function openChatWith(page: Page, contact: Person): Promise<void> {
  await openContacts(page);
  await contactRow(page, contact).click();
}
