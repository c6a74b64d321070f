/*
 * Collects the fields and consents of a new account and turns them into a stored draft that the
 * SignUpCode screen follows on. A press of the button checks the trimmed values, asks the server
 * about the name, and then reuses a code that is still valid or has one mailed. The draft is
 * stored before the navigation, so it is already there when the next screen opens. The same draft,
 * minus its password, fills this form when it is mounted again.
 */
import { useState } from "react";
import { t } from "../../../foundation/i18n/translate";
import { spacing } from "../../../foundation/theme";
import { StyleSheet, View } from "../../../foundation/trackedToolkit";
import { now } from "../../../platform/clock";
import type { AuthNavigation } from "../../../routes/routes";
import { authApi } from "../../../session/signIn/authApi";
import { type BusyFlag, whileBusy } from "../../../uikit/forms/busyFlag";
import { EmailField, FormField, NewPasswordField, UsernameField } from "../../../uikit/forms/fields";
import { Note } from "../../../uikit/forms/Note";
import { useForm } from "../../../uikit/forms/useForm";
import { PrimaryButton } from "../../../uikit/UiKit";
import { PROFILE_NAME_MAX_LENGTH } from "../../../wire/profile";
import { alertFailure } from "../common/failures";
import { EMPTY_CONSENT, isConsentComplete } from "../legal/consent";
import { LegalConsentChecks } from "../legal/LegalConsentChecks";
import { keptSignUp, useSignUpDraftStore, waitingSignUp } from "./signUpDraft";
import { signUpErrors, trimDetails } from "./signUpRules";

const EMPTY_FORM = { displayName: "", userName: "", email: "", consent: EMPTY_CONSENT };

/** The first of the two steps of a sign-up; the second takes the code that this one has the server mail. */
export function SignUpForm({ navigation, loading, setLoading }: BusyFlag & { navigation: AuthNavigation }) {
  // The initializer runs once per mount, so a draft stored later does not change the starting
  // values under the user's hands.
  const [kept] = useState(() => keptSignUp() ?? EMPTY_FORM);
  const { displayName, userName, email } = kept;
  const { values, field, check } = useForm({ displayName, userName, email, password: "" });
  const [consent, setConsent] = useState(kept.consent);
  const [showConsentErrors, setShowConsentErrors] = useState(false);
  const details = trimDetails(values);

  /** Once the code is typed there is no way back to the name. When the server does not tell, the name is tried then. */
  async function isNameTaken(): Promise<boolean> {
    try {
      return (await authApi.usernameAvailable(details.userName)).data.available === false;
    } catch (error) {
      console.warn("[auth] ник не проверен:", error);
      return false;
    }
  }

  async function requestCode(): Promise<void> {
    if (await isNameTaken()) return void check({ userName: t("auth.usernameTaken") });
    const code = waitingSignUp(details.email) ?? (await mailCode(details.email));
    // A user who has left for the recovery meanwhile is not taken to the next step.
    if (!navigation.isFocused()) return;
    // The spread order matters: a reused code brings along the old draft, and the details and
    // consent of this press must overwrite it. Only the code's own fields, such as authHash and
    // mailedAt, survive from before.
    useSignUpDraftStore.getState().start({ ...code, ...details, consent });
    navigation.navigate("SignUpCode");
  }

  async function handleRegister(): Promise<void> {
    if (loading) return;
    setShowConsentErrors(!isConsentComplete(consent));
    // The check of the fields stands first because it also marks them. With the consents first, a
    // missing tick would end the press before any field error was shown.
    if (!check(signUpErrors(details)) || !isConsentComplete(consent)) return;
    await whileBusy(setLoading, requestCode, (error) => alertFailure(error, t("auth.sendCodeFailed")));
  }

  return (
    <>
      <View style={styles.intro}>
        <Note>{t("auth.signUpStep1")}</Note>
        <Note tone="brand">{t("auth.noPhoneNeeded")}</Note>
      </View>
      <FormField
        {...field("displayName", "userName")}
        label={t("auth.nameLabel")}
        placeholder={t("auth.namePlaceholder")}
        maxLength={PROFILE_NAME_MAX_LENGTH}
        autoCapitalize="words"
        autoComplete="name"
      />
      <UsernameField {...field("userName", "email")} />
      <EmailField {...field("email", "password")} />
      <NewPasswordField {...field("password")} returnKeyType="go" onSubmitEditing={handleRegister} />
      <LegalConsentChecks value={consent} onChange={setConsent} showErrors={showConsentErrors} />
      <PrimaryButton title={t("common.continue")} loading={loading} onPress={handleRegister} />
    </>
  );
}

/**
 * The time is taken once the answer has arrived, from the same clock that waitingSignUp later
 * compares it with.
 */
async function mailCode(email: string) {
  const { data } = await authApi.sendCode(email);
  return { ...data, mailedAt: now() };
}

const styles = StyleSheet.create({ intro: { gap: spacing.xs, marginBottom: spacing.lg } });
