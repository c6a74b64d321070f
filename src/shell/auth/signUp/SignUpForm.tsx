import { useState } from "react";
import { getRetryAfter } from "../../../foundation/errors/apiError";
import { t } from "../../../foundation/i18n/translate";
import { spacing } from "../../../foundation/theme";
import { StyleSheet, View } from "../../../foundation/trackedToolkit";
import type { AuthNavigation } from "../../../routes/routes";
import { authApi } from "../../../session/signIn/authApi";
import { DEFAULT_RETRY_AFTER_SEC } from "../../../session/signIn/recoveryRules";
import { type BusyFlag, whileBusy } from "../../../uikit/forms/busyFlag";
import { EmailField, FormField, NewPasswordField, UsernameField } from "../../../uikit/forms/fields";
import { Note } from "../../../uikit/forms/Note";
import { useForm } from "../../../uikit/forms/useForm";
import { PrimaryButton } from "../../../uikit/UiKit";
import type { EmailCodeSent } from "../../../wire/auth";
import { PROFILE_NAME_MAX_LENGTH } from "../../../wire/profile";
import { alertFailure, isRateLimited } from "../common/failures";
import { EMPTY_CONSENT, isConsentComplete } from "../legal/consent";
import { LegalConsentChecks } from "../legal/LegalConsentChecks";
import { keptCode, keptForm, useSignUpDraftStore } from "./signUpDraft";
import { signUpErrors, trimDetails } from "./signUpRules";

const EMPTY_FORM = { displayName: "", userName: "", email: "", consent: EMPTY_CONSENT };

/** The first of the two steps of a sign-up; the second takes the code that this one has the server mail. */
export function SignUpForm({ navigation, loading, setLoading }: BusyFlag & { navigation: AuthNavigation }) {
  const [{ consent: givenConsent, ...typed }] = useState(() => keptForm() ?? EMPTY_FORM);
  const { values, field, check } = useForm({ ...typed, password: "" });
  const [consent, setConsent] = useState(givenConsent);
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
    const { authHash, timeout, length, delivered } = await mailCode(details.email);
    // A user who has left for the recovery meanwhile is not taken to the next step.
    if (!navigation.isFocused()) return;
    useSignUpDraftStore.getState().start({ ...details, consent, authHash, timeout, length, delivered });
    navigation.navigate("SignUpCode");
  }

  async function handleRegister(): Promise<void> {
    if (loading) return;
    setShowConsentErrors(!isConsentComplete(consent));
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

/** Until the server sends another, the code that was mailed before a reload of the page still counts. */
async function mailCode(email: string): Promise<EmailCodeSent> {
  try {
    return (await authApi.sendCode(email)).data;
  } catch (error) {
    const kept = isRateLimited(error) && keptCode(email);
    if (!kept) throw error;
    return { ...kept, timeout: getRetryAfter(error, DEFAULT_RETRY_AFTER_SEC) };
  }
}

const styles = StyleSheet.create({ intro: { gap: spacing.xs, marginBottom: spacing.lg } });
