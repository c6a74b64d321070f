import type { Permission, PermissionStatus } from "../internal/browserPermissions";
import type { DeviceContact } from "../internal/contacts/vcard";
import { handedOut, type NewContact } from "../internal/outside";
import { scriptedAccess } from "../internal/scriptedAccess";
import { clearClipboardInMemory } from "../internal/systemClipboard";

const forms: NewContact[] = [];
handedOut.contacts.add((contact) => forms.push(contact));

export const accessControls = {
  /** In Node every permission starts as "denied", and a prompt without a prepared answer grants it. */
  permissions: {
    set: (permission: Permission, status: PermissionStatus) =>
      void scriptedAccess.statuses.set(permission, status),
    /** For the next prompt. */
    answer: (permission: Permission, status: PermissionStatus) =>
      void scriptedAccess.answers.set(permission, status),
    asked: scriptedAccess.prompted,
  },
  phoneBook: {
    set(book: DeviceContact[] | Error): void {
      scriptedAccess.book = book;
    },
    /** The contacts that the app has offered to add. */
    forms,
  },
};

export function resetAccess(): void {
  scriptedAccess.statuses.clear();
  scriptedAccess.answers.clear();
  scriptedAccess.prompted.length = 0;
  scriptedAccess.book = undefined;
  forms.length = 0;
  clearClipboardInMemory();
}
