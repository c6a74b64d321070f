import { type Permission, type PermissionStatus, Permissions } from "../platform/permissions";
import { createSerialQueue } from "../platform/serialQueue";

/** Every prompt of the app goes through here, so that two are never on screen at once. */
export const serializePermissionRequest = createSerialQueue();

export function requestPermission(permission: Permission): Promise<PermissionStatus> {
  return serializePermissionRequest(() => Permissions.request(permission));
}

export function requestPermissions(list: readonly Permission[]): Promise<Record<string, PermissionStatus>> {
  return serializePermissionRequest(() => Permissions.requestMultiple(list));
}

/** The confirmation waits for its turn too. When it is declined there is no prompt, and the answer is null. */
export function requestPermissionAfter(
  permission: Permission,
  confirm: () => Promise<boolean>,
): Promise<PermissionStatus | null> {
  return serializePermissionRequest(async () => ((await confirm()) ? Permissions.request(permission) : null));
}

export async function requestCameraPermission(): Promise<boolean> {
  const status = await Permissions.check("CAMERA");
  return (status === "denied" ? await requestPermission("CAMERA") : status) === "granted";
}
