import { bestEffort } from "../../../foundation/async/bestEffort";
import { loadPhoneBookNames } from "../../phoneBook/names";
import { syncPhoneBookIfDue } from "../../phoneBook/sync";
import { useContactsStore } from "../contactsStore";

const FAILED = "[contacts] телефонная книга не сверена:";

async function uploadPhoneBook(): Promise<void> {
  if ((await syncPhoneBookIfDue()) === "skipped") return;
  // Even an upload that broke off may have made contacts.
  await Promise.all([useContactsStore.getState().refresh(), loadPhoneBookNames()]);
}

/** Runs in the background, asks the user nothing and shows no failure. */
export function catchUpWithPhoneBook(): void {
  bestEffort(loadPhoneBookNames(), FAILED);
  bestEffort(uploadPhoneBook(), FAILED);
}
