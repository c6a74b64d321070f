import { type DeviceContact, getAllContacts } from "../../platform/phoneBook";
import { stripPhone } from "../contacts/displayNames";
import { hasContactsPermission, requestContactsPermission } from "./permission";
import { type BookByPhone, usePhoneBookStore } from "./phoneBookStore";

export interface PhoneBookPerson {
  name: string;
  /** The numbers are written exactly as the device stores them. */
  phones: string[];
}

/** Never asks the user. Of two people with the same number, the later one gives the name. */
export async function buildPhoneBookMap(): Promise<BookByPhone | undefined> {
  const people = await readPeople(hasContactsPermission);
  const names = people?.flatMap(({ name, phones }) => phones.map((phone) => [stripPhone(phone), name]));
  return names && Object.fromEntries(names);
}

/** Never fails: the names stay as they are when the book cannot be read. */
export async function loadPhoneBookNames(): Promise<void> {
  const book = await buildPhoneBookMap();
  if (book) usePhoneBookStore.getState().setBookByPhone(book);
}

/** Asks for the permission where it still can. */
export async function listPhoneBookContacts(): Promise<PhoneBookPerson[]> {
  return (await readPeople(requestContactsPermission)) ?? [];
}

/** Gives those who have both a name and a number, and nobody after a refusal. Undefined after a failure. */
async function readPeople(isAllowed: () => Promise<boolean>): Promise<PhoneBookPerson[] | undefined> {
  try {
    const contacts = (await isAllowed()) ? await getAllContacts() : [];
    return contacts.map(personOf).filter(({ name, phones }) => name !== "" && phones.length > 0);
  } catch (error) {
    console.warn("[phonebook] книга не прочиталась:", error);
    return undefined;
  }
}

function personOf({ givenName, familyName, displayName, phoneNumbers }: DeviceContact): PhoneBookPerson {
  const name = [givenName, familyName].filter(Boolean).join(" ") || displayName;
  return { name, phones: phoneNumbers.filter(Boolean) };
}
