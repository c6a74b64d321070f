/*
 * Asks for the account's address, requests a recovery code for it and opens the code step. It is
 * where a recovery draft begins, and each time the screen gains focus the previous draft is
 * cleared, so going back to it abandons the recovery in progress.
 */
import { useState } from "react";
import { t } from "../../../foundation/i18n/translate";
import { useFocusEffect } from "../../../platform/navigation";
import { useAuthNavigation, useRouteParams } from "../../../routes/routes";
import { authApi } from "../../../session/signIn/authApi";
import { recoveryDraftFrom, useRecoveryDraftStore } from "../../../session/signIn/recoveryDraft";
import { useBusyFlag, whileBusy } from "../../../uikit/forms/busyFlag";
import { EmailField } from "../../../uikit/forms/fields";
import { AuthStep, PrimaryButton } from "../../../uikit/UiKit";
import { alertRecoveryFailure } from "./recoveryAlerts";

export function RecoveryEmailScreen() {
  const navigation = useAuthNavigation();
  const { start, clear } = useRecoveryDraftStore();
  // The route's address is only the initial text; later changes come from typing.
  const [text, setText] = useState(useRouteParams<"RecoveryEmail">()?.email ?? "");
  const { loading, setLoading } = useBusyFlag();
  const email = text.trim();
  useFocusEffect(clear);

  async function requestCode(): Promise<void> {
    const { data } = await authApi.requestPasswordRecovery(email);
    // A user who has left the screen meanwhile is not taken to the next step.
    if (!navigation.isFocused()) return;
    // The draft is stored before the navigation, since the code screen renders nothing without
    // one.
    start(recoveryDraftFrom(data, email));
    navigation.navigate("RecoveryCode");
  }

  async function submit(): Promise<void> {
    // The keyboard's send key calls this without passing through the button, so the button's
    // disabled state alone would not stop an empty or repeated request.
    if (loading || !email) return;
    await whileBusy(setLoading, requestCode, (error) =>
      alertRecoveryFailure(error, t("auth.sendCodeFailed"), "email", navigation),
    );
  }

  return (
    <AuthStep
      title={t("auth.recovery.title")}
      subtitle={t("auth.recovery.emailHint")}
      cancelLabel={t("common.cancel")}
      onCancel={() => navigation.goBack()}
    >
      <EmailField
        label={t("auth.recovery.emailLabel")}
        value={text}
        onChangeText={setText}
        autoFocus
        returnKeyType="send"
        onSubmitEditing={submit}
      />
      <PrimaryButton
        title={t("auth.recovery.getCode")}
        disabled={!email}
        loading={loading}
        onPress={submit}
      />
    </AuthStep>
  );
}
