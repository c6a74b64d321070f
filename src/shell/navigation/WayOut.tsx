import { bestEffort } from "../../foundation/async/bestEffort";
import { t } from "../../foundation/i18n/translate";
import { useNavigationState } from "../../platform/navigation";
import { useMainNavigation } from "../../routes/routes";
import { useAuthStore } from "../../session/account/authStore";
import { SecondaryButton } from "../../uikit/UiKit";

/** Leads away from a screen that failed to load. A pending device has no other screen, so it may sign out. */
export function WayOut() {
  const navigation = useMainNavigation();
  const liesOverAnother = useNavigationState(({ type, index }) => type === "stack" && index > 0);
  const isPending = useAuthStore((state) => state.deviceRole === "pending");
  const clearAuth = useAuthStore((state) => state.clearAuth);

  if (liesOverAnother)
    return <SecondaryButton title={t("common.back")} onPress={() => navigation.goBack()} />;
  return isPending && <SecondaryButton title={t("logout.keep")} onPress={() => bestEffort(clearAuth())} />;
}
