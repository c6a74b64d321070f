/*
 * Gives each password problem its translated text; the switch has no default, so a new kind of
 * problem needs its own case.
 */
import { t } from "../../foundation/i18n/translate";
import { MIN_PASSWORD_LENGTH, type PasswordProblem } from "../../session/signIn/newPassword";

export function problemText(problem: PasswordProblem): string {
  switch (problem) {
    case "tooShort":
      return t("auth.passwordMinLength", { n: MIN_PASSWORD_LENGTH });
    case "tooLong":
      return t("auth.recovery.passwordTooLong");
    case "mismatch":
      return t("auth.recovery.passwordMismatch");
  }
}
