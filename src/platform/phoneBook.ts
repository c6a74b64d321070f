import { importedBook } from "./internal/contacts/importedBook";
import { type DeviceContact, toVcard } from "./internal/contacts/vcard";
import { download } from "./internal/download";
import { safeBaseName } from "./internal/files/baseName";
import { handedOut, type NewContact } from "./internal/outside";
import { scriptedAccess } from "./internal/scriptedAccess";

export type { DeviceContact };

/** In the device's order; none before "READ_CONTACTS" has been granted. */
export async function getAllContacts(): Promise<DeviceContact[]> {
  const { book } = scriptedAccess;
  if (book instanceof Error) throw book;
  return book ?? (await importedBook()) ?? [];
}

/** Downloads the contact as a card, which the system's own contacts app offers to add. */
export async function openContactForm(contact: NewContact): Promise<void> {
  const numbers = contact.phones.map(({ number }) => number);
  const card = new Blob([toVcard(contact.displayName, numbers)], { type: "text/vcard" });
  download(card, safeBaseName(`${contact.displayName || "contact"}.vcf`));
  handedOut.contacts.emit(contact);
}
