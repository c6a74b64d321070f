/*
 * Gets one picture from the camera or the gallery and reports failures itself, so that a caller
 * only has to stop on null.
 */
import { alertError, alertFailure } from "../../foundation/errors/alertFailure";
import { t } from "../../foundation/i18n/translate";
import { requestCameraPermission } from "../../media/permissions";
import { pickMedia, takePhoto } from "../../platform/mediaPicker";

export type PhotoSource = "camera" | "library";

/** Gives the address of a local picture. Null: the user gave up, or has been told what went wrong. */
export async function pickAvatarPhoto(source: PhotoSource): Promise<string | null> {
  const isCamera = source === "camera";
  // Only the camera needs this question here; the gallery is opened straight away.
  if (isCamera && !(await requestCameraPermission())) {
    alertError(t("chats.attach.cameraPermissionDenied"));
    return null;
  }

  const result = await (isCamera ? takePhoto() : pickMedia({ mediaType: "photo", selectionLimit: 1 }));
  // Giving up is no error, so nothing is shown.
  if (result.didCancel) return null;
  const uri = result.assets?.[0]?.uri;
  // An address that comes with an error code is not used. An empty error message gives way to the
  // translated text for the chosen source.
  if (uri && !result.errorCode) return uri;
  alertFailure(
    { code: result.errorCode },
    result.errorMessage || t(isCamera ? "chats.attach.cameraOpenFailed" : "profile.galleryOpenFailed"),
  );
  return null;
}
