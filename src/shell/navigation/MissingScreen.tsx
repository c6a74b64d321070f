import { bestEffort } from "../../foundation/async/bestEffort";
import { t } from "../../foundation/i18n/translate";
import { useTheme } from "../../foundation/theme";
import { View } from "../../foundation/trackedToolkit";
import { useNavigationState } from "../../platform/navigation";
import { useMainNavigation } from "../../routes/routes";
import { useAuthStore } from "../../session/account/authStore";
import { EmptyState, IconClock, SecondaryButton } from "../../uikit/UiKit";

/** Shown under a route whose screen this version does not have. */
export function MissingScreen({ name }: { name: string }) {
  const { colors } = useTheme();
  return (
    <View style={{ flex: 1, backgroundColor: colors.background }}>
      <EmptyState
        icon={<IconClock color={colors.brand} size={32} />}
        title={name}
        hint={t("screens.missing")}
        primaryAction={<WayOut />}
      />
    </View>
  );
}

/** A tab needs none. A pending device has no other screen to go to, so it may sign out. */
function WayOut() {
  const navigation = useMainNavigation();
  const liesOverAnother = useNavigationState(({ type, index }) => type === "stack" && index > 0);
  const isPending = useAuthStore((state) => state.deviceRole === "pending");
  const clearAuth = useAuthStore((state) => state.clearAuth);

  if (liesOverAnother)
    return <SecondaryButton title={t("common.back")} onPress={() => navigation.goBack()} />;
  return isPending && <SecondaryButton title={t("logout.keep")} onPress={() => bestEffort(clearAuth())} />;
}
