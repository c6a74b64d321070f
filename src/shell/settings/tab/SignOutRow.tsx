import { bestEffort } from "../../../foundation/async/bestEffort";
import { t } from "../../../foundation/i18n/translate";
import { useAuthStore } from "../../../session/account/authStore";
import { confirmDestructive } from "../../../uikit/modals/confirmDestructive";
import { SettingsRow } from "../../../uikit/rows/settingsRows";
import { IconLogout, Panel } from "../../../uikit/UiKit";

/** Signing out belongs on the profile page. Where there is none, this row is the only way out of an account. */
export function SignOutRow() {
  return (
    <Panel>
      <SettingsRow Icon={IconLogout} tone="danger" title={t("profile.logoutRow")} onPress={confirmSignOut} />
    </Panel>
  );
}

function confirmSignOut(): void {
  confirmDestructive(
    { title: t("logout.title"), message: t("logout.keepHint"), button: t("logout.keep") },
    () => bestEffort(useAuthStore.getState().clearAuth()),
  );
}
