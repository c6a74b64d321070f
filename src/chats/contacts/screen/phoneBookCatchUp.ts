import { loadPhoneBookNames } from "../../phoneBook/names";
import { syncPhoneBookIfDue } from "../../phoneBook/sync";
import { useContactsStore } from "../contactsStore";

function warn(error: unknown): void {
  console.warn("[contacts] телефонная книга не сверена:", error);
}

async function uploadPhoneBook(): Promise<void> {
  if ((await syncPhoneBookIfDue()) === "skipped") return;
  // Even an upload that broke off may have made contacts.
  await Promise.all([useContactsStore.getState().refresh(), loadPhoneBookNames()]);
}

/** Runs in the background, asks the user nothing and shows no failure. */
export function catchUpWithPhoneBook(): void {
  loadPhoneBookNames().catch(warn);
  uploadPhoneBook().catch(warn);
}
