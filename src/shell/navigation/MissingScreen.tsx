/*
 * Fills the page with an empty state that has the given name, untranslated, as its title. `WayOut`
 * supplies the button, and draws none if no screen lies beneath and the device is not pending.
 */
import { t } from "../../foundation/i18n/translate";
import { useTheme } from "../../foundation/theme";
import { View } from "../../foundation/trackedToolkit";
import { EmptyState, IconClock } from "../../uikit/UiKit";
import { WayOut } from "./WayOut";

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
