import { useEffect } from "react";
import { t } from "../../foundation/i18n/translate";
import { useStore } from "../../platform/store";
import { useMainNavigation } from "../../routes/routes";
import { refreshBackupState } from "../../security/backup/backupService";
import { useBackupStore } from "../../security/backup/backupStore";
import { backupStatusLine } from "../../security/backup/texts";
import { SettingsPage } from "../../uikit/frames/SettingsPage";
import { SettingsRow, SwitchRow } from "../../uikit/rows/settingsRows";
import { IconCamera, IconRefresh, Panel } from "../../uikit/UiKit";
import type { ReadableStore } from "../startup/ports/defaults";
import type { MediaSettingsState } from "../startup/ports/settings";
import { shellPorts } from "../startup/ports/shellPorts";

export function SettingsChatsScreen() {
  const { mediaSettingsStore } = shellPorts;
  return (
    <SettingsPage>
      {mediaSettingsStore && <SaveToGalleryRow store={mediaSettingsStore} />}
      <BackupRow />
    </SettingsPage>
  );
}

function SaveToGalleryRow({ store }: { store: ReadableStore<MediaSettingsState> }) {
  const { saveToGallery, setSaveToGallery } = useStore(store);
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
  const remote = useBackupStore((state) => state.remote);
  // The state is not stored, so after a restart the row would say that there is no backup.
  useEffect(() => void refreshBackupState(), []);
  return (
    <Panel>
      <SettingsRow
        Icon={IconRefresh}
        title={t("backup.screenTitle")}
        subtitle={backupStatusLine(remote)}
        chevron
        onPress={() => navigate("Backup")}
      />
    </Panel>
  );
}
