/*
 * Shows the contact sync as a row with a switch and, when the view allows it, a button that syncs
 * at once. All decisions are made in useContactSync: the row only draws the view it returns and
 * passes presses back.
 */
import { t } from "../../../foundation/i18n/translate";
import { spacing, useTheme } from "../../../foundation/theme";
import { ActivityIndicator, StyleSheet, View } from "../../../foundation/trackedToolkit";
import { Toggle } from "../../../uikit/buttons/Toggle";
import { SettingsRow } from "../../../uikit/rows/settingsRows";
import { IconButton, IconRefresh, IconUserPlus } from "../../../uikit/UiKit";
import { useContactSync } from "./useContactSync";

export function ContactSyncRow() {
  // The switch shows view.switchOn, not the stored choice, so it can stay off after a press when
  // the access is missing.
  const { view, isSyncing, setSwitch, syncNow } = useContactSync();
  const title = t("settings.sync.title");
  return (
    <SettingsRow
      Icon={IconUserPlus}
      title={title}
      subtitle={t(`settings.sync.${view.hint ?? "subtitle"}`)}
      right={
        <View style={styles.controls}>
          {view.syncNowVisible && <SyncNowButton isSyncing={isSyncing} onPress={syncNow} />}
          <Toggle accessibilityLabel={title} value={view.switchOn} onValueChange={setSwitch} />
        </View>
      }
    />
  );
}

/**
 * While a sync runs, the spinner takes the icon's place inside the same button, which keeps its
 * size and label.
 */
function SyncNowButton({ isSyncing, onPress }: { isSyncing: boolean; onPress(): unknown }) {
  const { colors } = useTheme();
  return (
    <IconButton round size={36} tone="soft" accessibilityLabel={t("settings.sync.now")} onPress={onPress}>
      {isSyncing ? (
        <ActivityIndicator size="small" color={colors.brand} />
      ) : (
        <IconRefresh size={18} color={colors.brand} />
      )}
    </IconButton>
  );
}

const styles = StyleSheet.create({
  controls: { flexDirection: "row", alignItems: "center", gap: spacing.sm },
});
