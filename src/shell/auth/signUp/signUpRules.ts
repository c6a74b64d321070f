/*
 * Holds the pure rules for the details of a sign-up. The details are trimmed first and then
 * judged, because signUpErrors does not trim: a name of blanks alone would pass it.
 */
import { t } from "../../../foundation/i18n/translate";
import { MIN_PASSWORD_LENGTH } from "../../../session/signIn/newPassword";
import { problemText } from "../../../uikit/forms/problemText";
import type { FieldErrors } from "../../../uikit/forms/useForm";
import { USER_NAME_PATTERN } from "../../../wire/constants";

export interface SignUpDetails {
  displayName: string;
  /** Without the "@". */
  userName: string;
  email: string;
  password: string;
}

/** The password stays as it was typed: blanks may be part of it. */
export function trimDetails({ displayName, userName, email, password }: SignUpDetails): SignUpDetails {
  return { displayName: displayName.trim(), userName: userName.trim(), email: email.trim(), password };
}

/** Only the server can tell whether an address is one. */
export function signUpErrors(details: SignUpDetails): FieldErrors<keyof SignUpDetails> {
  // Every field has an entry, and undefined means that it is in order.
  return {
    displayName: details.displayName ? undefined : t("auth.enterName"),
    userName: USER_NAME_PATTERN.test(details.userName) ? undefined : t("auth.usernameFormatError"),
    email: details.email ? undefined : t("auth.enterEmail"),
    password: details.password.length >= MIN_PASSWORD_LENGTH ? undefined : problemText("tooShort"),
  };
}

export function maskEmail(email: string): string {
  const [local = "", domain] = email.split("@");
  const [initial = ""] = local;
  return domain ? `${initial}***@${domain}` : email;
}
