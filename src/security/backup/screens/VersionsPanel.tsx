/*
 * Lists the saved backup versions as settings rows, with buttons to restore a version or delete
 * the newest, and a switch for automatic backups. The rows come from the store's remote state, so
 * a deletion becomes visible when the server's reply is written back to the store. Restoring is
 * handed to the parent, while deletion runs here after a confirmation.
 */
import { StayOverError } from "../../../foundation/errors/stayOverError";
import { t } from "../../../foundation/i18n/translate";
import { spacing, useTheme } from "../../../foundation/theme";
import { Alert, StyleSheet, View } from "../../../foundation/trackedToolkit";
import { confirmDestructive } from "../../../uikit/modals/confirmDestructive";
import { Divided, SettingsRow, SwitchRow } from "../../../uikit/rows/settingsRows";
import { IconButton, IconClock, IconRefresh, IconRestore, IconTrash, Panel } from "../../../uikit/UiKit";
import type { BackupVersion } from "../../../wire/backup";
import { deleteBackup } from "../backupApi";
import { useBackupStore } from "../backupStore";
import { savedBackupOf } from "../policy";
import { backupErrorText, backupStatusLine, versionLine, versionTitle } from "../texts";

interface VersionsPanelProps {
  /**
   * When false, the rows lose their restore and delete buttons, but the versions and the switch
   * stay.
   */
  makesBackups: boolean;
  /**
   * When false, the row buttons are dimmed and their presses do nothing; the switch keeps working.
   */
  isIdle: boolean;
  onRestore(version: BackupVersion): void;
}

export function VersionsPanel({ makesBackups, isIdle, onRestore }: VersionsPanelProps) {
  const { colors } = useTheme();
  const remote = useBackupStore((state) => state.remote);
  const autoEnabled = useBackupStore((state) => state.autoEnabled);
  const update = useBackupStore((state) => state.update);
  // No saved backup gives an empty list, and a single status row then takes the place of the
  // versions.
  const versions = savedBackupOf(remote)?.versions ?? [];

  // Just the row at index 0 gets a delete button. `versions[1]` goes along as the version that
  // would be left, and is undefined when there is a single one.
  const buttons = (version: BackupVersion, index: number) => (
    <View style={[styles.buttons, !isIdle && styles.inert]}>
      <IconButton
        tone="soft"
        accessibilityLabel={t("backup.restore.action")}
        icon={<IconRestore color={colors.brand} size={22} />}
        onPress={() => isIdle && onRestore(version)}
      />
      {index === 0 && (
        <IconButton
          tone="soft"
          accessibilityLabel={t("common.delete")}
          icon={<IconTrash color={colors.danger} size={22} />}
          onPress={() => isIdle && confirmDelete(version, versions[1])}
        />
      )}
    </View>
  );

  return (
    <Panel>
      <Divided>
        {versions.length === 0 && (
          <SettingsRow Icon={IconRefresh} title={t("backup.lastTitle")} subtitle={backupStatusLine(remote)} />
        )}
        {versions.map((version, index) => (
          <SettingsRow
            key={version.backupId}
            Icon={IconRefresh}
            tone={index === 0 ? "brand" : "muted"}
            title={versionTitle(index)}
            subtitle={versionLine(version)}
            right={makesBackups && buttons(version, index)}
          />
        ))}
        <SwitchRow
          Icon={IconClock}
          title={t("backup.autoTitle")}
          subtitle={t("backup.autoHint")}
          value={autoEnabled}
          onValueChange={(value) => update({ autoEnabled: value })}
        />
      </Divided>
    </Panel>
  );
}

/**
 * `remaining` shapes the message and nothing else: with two versions it names the time and size of
 * the second, with one it uses the text for deleting the last.
 */
function confirmDelete({ backupId }: BackupVersion, remaining: BackupVersion | undefined): void {
  const message = remaining
    ? t("backup.deleteLatestText", { when: versionLine(remaining) })
    : t("backup.deleteLastText");
  confirmDestructive({ title: t("backup.deleteTitle"), message, button: t("common.delete") }, () =>
    deleteVersion(backupId),
  );
}

async function deleteVersion(backupId: string): Promise<void> {
  // This runs from a dialog's callback, outside rendering, so it reads the store directly instead
  // of through a hook.
  const { setRemote, update } = useBackupStore.getState();
  try {
    const remote = await deleteBackup(backupId);
    setRemote(remote);
    // With nothing left on the server, the next automatic backup is due at once.
    if (!savedBackupOf(remote)) await update({ lastSuccessAt: null });
  } catch (error) {
    // A `StayOverError` is dropped silently, as the user has signed out meanwhile; other failures
    // raise an alert.
    if (!(error instanceof StayOverError)) Alert.alert(t("backup.failedTitle"), backupErrorText(error));
  }
}

const styles = StyleSheet.create({
  buttons: { flexDirection: "row", gap: spacing.sm },
  inert: { opacity: 0.45 },
});
