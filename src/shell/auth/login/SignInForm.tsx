/*
 * Draws the fields and buttons for signing in with a password. It holds no state of its own:
 * values, busy flag and handlers come from `useSignIn`, which the login screen calls, so removing
 * this form for the other tab loses nothing that was typed.
 */
import { t } from "../../../foundation/i18n/translate";
import { spacing } from "../../../foundation/theme";
import { StyleSheet } from "../../../foundation/trackedToolkit";
import { TextButton } from "../../../uikit/buttons/TextButton";
import { FormField } from "../../../uikit/forms/fields";
import { PrimaryButton } from "../../../uikit/UiKit";
import type { SignIn } from "./useSignIn";

/**
 * Enter in the password field and the button share `handleLogin`, so whatever it checks holds for
 * both ways of submitting.
 */
export function SignInForm({ field, loading, handleLogin, openRecovery }: SignIn) {
  return (
    <>
      <FormField
        {...field("login", "password")}
        label={t("auth.loginLabel")}
        placeholder={t("auth.loginPlaceholder")}
        autoComplete="username"
      />
      <FormField
        {...field("password")}
        label={t("auth.passwordLabel")}
        placeholder={t("auth.passwordLabel")}
        secureTextEntry
        autoComplete="current-password"
        returnKeyType="go"
        onSubmitEditing={handleLogin}
      />
      <TextButton title={t("auth.cantSignIn")} onPress={openRecovery} style={styles.recover} />
      <PrimaryButton title={t("auth.signIn")} loading={loading} onPress={handleLogin} />
    </>
  );
}

const styles = StyleSheet.create({
  // Its touch area takes the place of the margin under the password.
  recover: {
    alignSelf: "flex-end",
    marginTop: -spacing.lg,
    marginRight: spacing.xs,
    marginBottom: spacing.xs,
  },
});
