/*
 * Picks the text for a failed mood request; an empty text comes back as undefined.
 */
import { ApiErrorCode, extractApiError, isApiError } from "../../foundation/errors/apiError";
import { t } from "../../foundation/i18n/translate";

export function moodErrorText(error: unknown, fallback = ""): string | undefined {
  if (isApiError(error, ApiErrorCode.FloodWait)) return t("mood.tooOften");
  return extractApiError(error, fallback) || undefined;
}
