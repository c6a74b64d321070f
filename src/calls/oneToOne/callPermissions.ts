import { alertError } from "../../foundation/errors/alertFailure";
import { t as translate } from "../../foundation/i18n/translate";
import { Alert } from "../../foundation/trackedToolkit";
import { requestPermission } from "../../media/permissions";
import { canMakeCalls } from "../../platform/conference";
import { type Permission, type PermissionStatus, Permissions } from "../../platform/permissions";

/** A blocked permission is not asked for again. */
async function ensure(permission: Permission, known: PermissionStatus): Promise<boolean> {
  const status = known === "denied" ? await requestPermission(permission) : known;
  return status === "granted" || status === "limited";
}

/**
 * The camera is asked for even when the microphone was refused. A device that has none takes part in a video call
 * without a picture of its own.
 */
export async function requestCallMediaPermissions(video: boolean): Promise<boolean> {
  // A check lists the devices, which is slow, and an accepted call waits for it. Only the prompts take turns.
  const [microphone, camera] = await Promise.all([
    Permissions.check("RECORD_AUDIO"),
    video ? Permissions.check("CAMERA") : undefined,
  ]);
  const mayListen = await ensure("RECORD_AUDIO", microphone);
  const maySee = !camera || camera === "unavailable" || (await ensure("CAMERA", camera));
  return mayListen && maySee;
}

export function callPermissionsMessage(video: boolean, t = translate): string {
  return t(video ? "call.mediaPermissionsMessage" : "call.micPermissionMessage");
}

/** Tells the user when the answer is no. */
export async function ensureCallPermissions(video: boolean): Promise<boolean> {
  if (!canMakeCalls()) {
    alertError(translate("call.unsupported"));
    return false;
  }
  if (await requestCallMediaPermissions(video)) return true;
  Alert.alert(translate("call.noAccessTitle"), callPermissionsMessage(video));
  return false;
}
