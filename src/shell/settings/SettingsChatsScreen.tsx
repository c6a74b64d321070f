import { t } from "../../foundation/i18n/translate";
import { useStore } from "../../platform/store";
import { isRouteAvailable, useMainNavigation } from "../../routes/routes";
import { SettingsPage } from "../../uikit/frames/SettingsPage";
import { SettingsRow, SwitchRow } from "../../uikit/rows/settingsRows";
import { IconCamera, IconRefresh, Panel } from "../../uikit/UiKit";
import type { ReadableStore } from "../startup/ports/defaults";
import type { MediaSettingsState } from "../startup/ports/settings";
import { shellPorts } from "../startup/ports/shellPorts";

/** False when the page would be empty. */
export function hasChatSettings(): boolean {
  return shellPorts.mediaSettingsStore !== undefined || isRouteAvailable("Backup");
}

export function SettingsChatsScreen() {
  const { mediaSettingsStore } = shellPorts;
  return (
    <SettingsPage>
      {mediaSettingsStore && <SaveToGalleryRow store={mediaSettingsStore} />}
      {isRouteAvailable("Backup") && <BackupRow />}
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
  const statusLine = shellPorts.useBackupStatusLine();
  return (
    <Panel>
      <SettingsRow
        Icon={IconRefresh}
        title={t("backup.screenTitle")}
        subtitle={statusLine ?? t("backup.none")}
        chevron
        onPress={() => navigate("Backup")}
      />
    </Panel>
  );
}
