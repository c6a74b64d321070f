import type { Permission, PermissionStatus } from "./browserPermissions";
import type { DeviceContact } from "./contacts/vcard";

/** A test sets permissions and the phone book here, overriding the browser's own answers. */
export const scriptedAccess = {
  statuses: new Map<Permission, PermissionStatus>(),
  /** For the next prompt. */
  answers: new Map<Permission, PermissionStatus>(),
  prompted: [] as Permission[],
  book: undefined as DeviceContact[] | Error | undefined,
};
