/*
 * Lets a newcomer from an outside provider choose a user name and accept the legal terms, then
 * opens the account. The trimmed name feeds both the format test and the availability check, and
 * their results steer the line under the field and the button. handleContinue repeats the checks
 * before it sends anything, and createAccount then signs up and enters the account. A refusal is
 * reported while the form keeps what was typed.
 */
import { useState } from "react";
import { alertError } from "../../../foundation/errors/alertFailure";
import { t } from "../../../foundation/i18n/translate";
import { spacing } from "../../../foundation/theme";
import { StyleSheet } from "../../../foundation/trackedToolkit";
import { useAuthNavigation, useRouteParams } from "../../../routes/routes";
import { getOrCreateDeviceId } from "../../../session/device/deviceId";
import { authApi } from "../../../session/signIn/authApi";
import { useBusyFlag, whileBusy } from "../../../uikit/forms/busyFlag";
import { UsernameField } from "../../../uikit/forms/fields";
import { Note } from "../../../uikit/forms/Note";
import { PrimaryButton } from "../../../uikit/UiKit";
import { USER_NAME_PATTERN } from "../../../wire/constants";
import { enterNewAccount } from "../common/enterNewAccount";
import { reportRefusal } from "../common/failures";
import { Page } from "../common/Page";
import { PageHeading } from "../common/PageHeading";
import { consentOnWire, EMPTY_CONSENT, isConsentComplete } from "../legal/consent";
import { LegalConsentChecks } from "../legal/LegalConsentChecks";
import { type UsernameAvailability, useUsernameAvailability } from "./useUsernameAvailability";

/**
 * There is no entry for "idle", which AvailabilityLine sorts out before it looks here. The const
 * assertion keeps keys and tones as exact literals instead of plain strings.
 */
const AVAILABILITY_LINES = {
  checking: { key: "auth.checkingAvailability", tone: "muted" },
  available: { key: "auth.usernameAvailable", tone: "cta" },
  taken: { key: "auth.usernameTakenShort", tone: "danger" },
} as const;

/** Opens an account for somebody whom a provider vouches for and who has none yet. */
export function ExternalUsernameScreen() {
  const navigation = useAuthNavigation();
  const { authHash, suggestedUserName } = useRouteParams<"ExternalUsername">();
  // The provider's suggestion only fills the field at first; later changes of the route parameter
  // would not overwrite what the user typed.
  const [text, setText] = useState(suggestedUserName ?? "");
  // The field keeps the raw text, so a space being typed does not vanish, while the checks and the
  // request see the trimmed name: " anna " is sent as "anna".
  const userName = text.trim();
  const { availability, checkNow } = useUsernameAvailability(userName);
  const [consent, setConsent] = useState(EMPTY_CONSENT);
  // Stays off until the first attempt to continue, so the boxes are not marked as missing before
  // the user has had a chance to tick them.
  const [showConsentErrors, setShowConsentErrors] = useState(false);
  const { loading, setLoading } = useBusyFlag();
  const isWellFormed = USER_NAME_PATTERN.test(userName);

  async function createAccount(): Promise<void> {
    const deviceId = await getOrCreateDeviceId();
    const { data } = await authApi.externalSignUp({
      authHash,
      userName,
      deviceId,
      ...consentOnWire(consent),
    });
    // Runs inside the same busy stretch as the request, so the button goes on loading until the
    // session has been applied.
    await enterNewAccount(data);
  }

  // The return key calls this too, and a disabled button does not hold it back, so the format and
  // a taken name are tested again here.
  async function handleContinue(): Promise<void> {
    if (loading) return;
    if (!isWellFormed) return alertError(t("auth.usernameFormatError"));
    if (availability === "taken") return alertError(t("auth.usernameTaken"));
    // The button stays enabled without consent, so that pressing it can show which boxes are
    // missing.
    if (!isConsentComplete(consent)) return setShowConsentErrors(true);
    await whileBusy(setLoading, createAccount, (error) =>
      reportRefusal(error, navigation, t("auth.signUpFinishFailed")),
    );
  }

  return (
    <Page centred>
      <PageHeading title={t("auth.chooseUsername")} text={t("auth.usernameVisibleHint")} />
      <UsernameField
        value={text}
        onChangeText={setText}
        onBlur={checkNow}
        returnKeyType="go"
        onSubmitEditing={handleContinue}
      />
      <AvailabilityLine availability={availability} />
      <LegalConsentChecks value={consent} onChange={setConsent} showErrors={showConsentErrors} />
      <PrimaryButton
        title={t("common.continue")}
        disabled={!isWellFormed || availability === "taken" || availability === "checking"}
        loading={loading}
        onPress={handleContinue}
      />
    </Page>
  );
}

/** With nothing to say it holds a blank, so that what follows does not jump. */
function AvailabilityLine({ availability }: { availability: UsernameAvailability }) {
  // Once "idle" is ruled out, the other states index the table directly. The non-breaking space
  // keeps the line's height, where an empty text could collapse.
  const line = availability === "idle" ? undefined : AVAILABILITY_LINES[availability];
  return (
    <Note tone={line?.tone} accessibilityLiveRegion="polite" style={styles.availability}>
      {line ? t(line.key) : "\u00A0"}
    </Note>
  );
}

const styles = StyleSheet.create({
  availability: {
    marginTop: -spacing.md,
    marginBottom: spacing.lg,
    marginLeft: spacing.xs,
    textAlign: "left",
  },
});
