import { t } from "../i18n/translate";
import { Alert } from "../trackedToolkit";
import { extractApiError } from "./apiError";
import { StayOverError } from "./stayOverError";

export function alertError(text: string): void {
  Alert.alert(t("common.error"), text);
}

/** Tells the user why a call failed; the fallback speaks when the server has given no reason. */
export function alertFailure(error: unknown, fallback: string, title = t("common.error")): void {
  if (!(error instanceof StayOverError)) Alert.alert(title, extractApiError(error, fallback));
}

/** Never fails: a failure of the action ends in an alert. */
export function alertingFailure(action: Promise<unknown>, fallback: string): Promise<void> {
  return action.then(
    () => undefined,
    (error) => alertFailure(error, fallback),
  );
}
