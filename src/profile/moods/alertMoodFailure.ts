/*
 * Tells the user why a mood action failed, with a text of its own for too many attempts.
 */
import { ApiErrorCode, extractApiError, isApiError } from "../../foundation/errors/apiError";
import { StayOverError } from "../../foundation/errors/stayOverError";
import { t } from "../../foundation/i18n/translate";
import { Alert } from "../../foundation/trackedToolkit";

function moodErrorText(error: unknown, fallback: string): string | undefined {
  if (isApiError(error, ApiErrorCode.FloodWait)) return t("mood.tooOften");
  // An empty text becomes undefined, which leaves an alert with just its title.
  return extractApiError(error, fallback) || undefined;
}

export function alertMoodFailure(error: unknown, fallback = "", title = t("common.error")): void {
  // Silent once the stay is over, as the user who began the action has signed out.
  if (!(error instanceof StayOverError)) Alert.alert(title, moodErrorText(error, fallback));
}
