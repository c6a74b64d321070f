import type { Permission, PermissionStatus } from "./browserPermissions";
import type { DeviceContact } from "./contacts/vcard";

/** What a test has set about permissions and the phone book. It holds over the browser's own answers. */
export const scriptedAccess = {
  statuses: new Map<Permission, PermissionStatus>(),
  /** For the next prompt. */
  answers: new Map<Permission, PermissionStatus>(),
  prompted: [] as Permission[],
  book: undefined as DeviceContact[] | Error | undefined,
};
