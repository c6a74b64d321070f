/*
 * Lists the chat settings: a switch for saving to the gallery and a row that leads to the backup
 * screen. Each row reads its own store, so the screen itself passes nothing down.
 */
import { useEffect } from "react";
import { t } from "../../foundation/i18n/translate";
import { useMediaSettingsStore } from "../../media/mediaSettingsStore";
import { hasGallery } from "../../platform/gallery";
import { useMainNavigation } from "../../routes/routes";
import { useBackupStore } from "../../security/backup/backupStore";
import { refreshBackupState } from "../../security/backup/restoreQuestion";
import { backupRowLine } from "../../security/backup/texts";
import { SettingsPage } from "../../uikit/frames/SettingsPage";
import { SettingsRow, SwitchRow } from "../../uikit/rows/settingsRows";
import { IconCamera, IconRefresh, Panel } from "../../uikit/UiKit";

/**
 * Without a gallery the switch goes together with its panel, since the row brings its own and
 * leaves no empty frame.
 */
export function SettingsChatsScreen() {
  return (
    <SettingsPage>
      {hasGallery && <SaveToGalleryRow />}
      <BackupRow />
    </SettingsPage>
  );
}

/**
 * The switch keeps no state: a flip goes to the store's setter, and the new value comes back from
 * the store.
 */
function SaveToGalleryRow() {
  const { saveToGallery, setSaveToGallery } = useMediaSettingsStore();
  return (
    <Panel>
      <SwitchRow
        Icon={IconCamera}
        title={t("settings.media.saveToGallery.title")}
        subtitle={t("settings.media.saveToGallery.subtitle")}
        value={saveToGallery}
        onValueChange={setSaveToGallery}
      />
    </Panel>
  );
}

function BackupRow() {
  const { navigate } = useMainNavigation();
  // Used as the selector, so the row follows the finished line of text and updates when the
  // refresh below changes it.
  const subtitle = useBackupStore(backupRowLine);
  // The state is not stored, so after a restart the row knows of no backup.
  useEffect(() => void refreshBackupState(), []);
  return (
    <Panel>
      <SettingsRow
        Icon={IconRefresh}
        title={t("backup.screenTitle")}
        subtitle={subtitle}
        chevron
        onPress={() => navigate("Backup")}
      />
    </Panel>
  );
}
