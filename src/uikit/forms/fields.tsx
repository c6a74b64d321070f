import { t } from "../../foundation/i18n/translate";
import { MIN_PASSWORD_LENGTH } from "../../session/signIn/newPassword";
import { TextField, type TextFieldProps } from "../fields/TextField";

/**
 * A field of the sign-in forms: the keyboard leaves the text as it is typed, and the return key leaves the
 * focus where it is, so that the keyboard does not blink between two fields and a refused entry can be mended.
 */
export function FormField(props: TextFieldProps) {
  return <TextField autoCapitalize="none" autoCorrect={false} submitBehavior="submit" {...props} />;
}

export function UsernameField(props: TextFieldProps) {
  return (
    <FormField
      label={t("auth.usernameLabel")}
      prefix="@"
      placeholder="username"
      hint={t("auth.usernameHint")}
      autoComplete="username"
      {...props}
    />
  );
}

export function EmailField(props: TextFieldProps) {
  return (
    <FormField
      label="Email"
      placeholder="you@example.com"
      inputMode="email"
      autoComplete="email"
      {...props}
    />
  );
}

export function NewPasswordField(props: TextFieldProps) {
  return (
    <FormField
      label={t("auth.passwordLabel")}
      placeholder={t("auth.passwordCreatePlaceholder")}
      hint={t("auth.passwordMinHint", { n: MIN_PASSWORD_LENGTH })}
      secureTextEntry
      autoComplete="new-password"
      {...props}
    />
  );
}
