import { t as translate } from "../../foundation/i18n/translate";
import { Alert } from "../../foundation/trackedToolkit";
import { requestPermission } from "../../media/permissions";
import { type Permission, Permissions } from "../../platform/permissions";

/** A blocked permission is not asked for again. */
async function ensure(permission: Permission): Promise<boolean> {
  const known = await Permissions.check(permission);
  const status = known === "denied" ? await requestPermission(permission) : known;
  return status === "granted" || status === "limited";
}

/** The camera is asked for even when the microphone was refused. */
export async function requestCallMediaPermissions(video: boolean): Promise<boolean> {
  const mayListen = await ensure("RECORD_AUDIO");
  const maySee = !video || (await ensure("CAMERA"));
  return mayListen && maySee;
}

export function callPermissionsMessage(video: boolean, t = translate): string {
  return t(video ? "call.mediaPermissionsMessage" : "call.micPermissionMessage");
}

/** Tells the user when the answer is no. */
export async function ensureCallPermissions(video: boolean): Promise<boolean> {
  if (await requestCallMediaPermissions(video)) return true;
  Alert.alert(translate("call.noAccessTitle"), callPermissionsMessage(video));
  return false;
}
