import { chatsPorts } from "../../ports";
import { useContactsStore } from "../contactsStore";

function warn(error: unknown): void {
  console.warn("[contacts] телефонная книга не сверена:", error);
}

async function uploadPhoneBook(): Promise<void> {
  const { phoneBook } = chatsPorts;
  await phoneBook.syncPhoneBook({ interactive: false }).catch(warn);
  // Even an upload that broke off may have made contacts.
  await Promise.all([useContactsStore.getState().refresh(), phoneBook.loadPhoneBookNames()]);
}

/** Runs in the background, asks the user nothing and shows no failure. */
export function catchUpWithPhoneBook(): void {
  chatsPorts.phoneBook.loadPhoneBookNames().catch(warn);
  if (chatsPorts.phoneBook.shouldSync()) uploadPhoneBook().catch(warn);
}
