import { t } from "../../../foundation/i18n/translate";
import { Alert } from "../../../foundation/trackedToolkit";
import { useAuthStore } from "../../../session/account/authStore";
import { IconLogout, Panel } from "../../../uikit/UiKit";
import { bestEffort } from "../../startup/bestEffort";
import { SettingsRow } from "../common/rows";

/** Signing out belongs on the profile page. Where there is none, this row is the only way out of an account. */
export function SignOutRow() {
  return (
    <Panel>
      <SettingsRow Icon={IconLogout} tone="danger" title={t("profile.logoutRow")} onPress={confirmSignOut} />
    </Panel>
  );
}

function confirmSignOut(): void {
  Alert.alert(t("logout.title"), t("logout.keepHint"), [
    { text: t("common.cancel"), style: "cancel" },
    {
      text: t("logout.keep"),
      style: "destructive",
      onPress: () => bestEffort(useAuthStore.getState().clearAuth()),
    },
  ]);
}
