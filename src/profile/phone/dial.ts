/*
 * Opens the dialler with a plus and the bare digits, or with the text as given when it has no
 * digits.
 */
import { alertingFailure } from "../../foundation/errors/alertFailure";
import { t } from "../../foundation/i18n/translate";
import { Linking } from "../../foundation/trackedToolkit";
import { digitsOf } from "./formatPhone";

export function dial(number: string): Promise<void> {
  const digits = digitsOf(number);
  return alertingFailure(
    Linking.openURL(digits ? `tel:+${digits}` : `tel:${number}`),
    t("profile.phoneDialerFailed"),
  );
}
