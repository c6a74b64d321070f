/*
 * Checks and requests access to the device's contacts. A "limited" status counts as "granted" in
 * every result, and a request has to pass the contacts disclosure before the system is asked.
 */
import { requestPermissionAfter } from "../../media/permissions";
import { type PermissionStatus, Permissions } from "../../platform/permissions";
import { confirmContactsDisclosure } from "./disclosure";
import { logContacts } from "./log";

export type ContactsAccess = Exclude<PermissionStatus, "limited">;

const accessOf = (status: PermissionStatus): ContactsAccess => (status === "limited" ? "granted" : status);

/** Never asks the user. */
export async function contactsAccess(): Promise<ContactsAccess> {
  return accessOf(await Permissions.check("READ_CONTACTS"));
}

export async function hasContactsPermission(): Promise<boolean> {
  return (await contactsAccess()) === "granted";
}

/** A flow is interactive when the user has started it by hand. */
export async function requestContactsPermission({ interactive = true } = {}): Promise<boolean> {
  const status = await Permissions.check("READ_CONTACTS");
  logContacts(`разрешение: ${status}`);
  // Only "denied" goes on to the card and the request. "granted" and "limited" return true here,
  // and a status such as "blocked" returns false.
  if (status !== "denied") return accessOf(status) === "granted";

  const answer = await requestPermissionAfter("READ_CONTACTS", () =>
    confirmContactsDisclosure(status, interactive),
  );
  if (answer === null) return false;
  logContacts(`после системного запроса: ${answer}`);
  return accessOf(answer) === "granted";
}
