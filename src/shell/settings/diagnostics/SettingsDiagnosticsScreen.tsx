/*
 * Lets the user switch the diagnostic log on or off and share what it has written. The switch
 * follows the settings store, while the status line is local state, read when the page gains focus
 * and again some time after each change of the switch.
 */
import { useCallback, useState } from "react";
import { getDiagStatus, shareDiagLogs } from "../../../foundation/diagnostics/diagLog";
import { useDiagSettingsStore } from "../../../foundation/diagnostics/diagSettingsStore";
import { t } from "../../../foundation/i18n/translate";
import { Alert } from "../../../foundation/trackedToolkit";
import { wait } from "../../../platform/clock";
import { useFocusEffect } from "../../../platform/navigation";
import { SettingsPage } from "../../../uikit/frames/SettingsPage";
import { SettingsRow, SwitchRow } from "../../../uikit/rows/settingsRows";
import { IconShare, IconSliders, Panel, PanelDivider } from "../../../uikit/UiKit";
import { diagStatusLine } from "./statusLine";

/** The log writes and deletes its files in the background: a status read sooner would be the old one. */
const LOG_SETTLES_MS = 1500;

export function SettingsDiagnosticsScreen() {
  const { enabled, setEnabled } = useDiagSettingsStore();
  const [statusLine, setStatusLine] = useState<string>();

  // An empty status leaves the line as it was, so a failed read does not wipe the last known
  // numbers.
  const readStatus = useCallback(async () => {
    const status = await getDiagStatus();
    if (status) setStatusLine(diagStatusLine(status));
  }, []);
  // The void matters: a focus effect may return only a cleanup function, and readStatus returns a
  // promise.
  useFocusEffect(useCallback(() => void readStatus(), [readStatus]));

  // The order counts: the setting is applied first, and only then does the waiting time for the
  // log's files begin.
  async function setSwitch(on: boolean) {
    await setEnabled(on);
    await wait(LOG_SETTLES_MS);
    await readStatus();
  }

  return (
    <SettingsPage>
      <Panel>
        <SwitchRow
          Icon={IconSliders}
          title={t("settings.diag.enable")}
          subtitle={t("settings.diag.hint")}
          value={enabled}
          onValueChange={setSwitch}
        />
        <PanelDivider />
        <SettingsRow
          Icon={IconShare}
          title={t("settings.diag.share")}
          subtitle={statusLine}
          chevron
          onPress={shareLogs}
        />
      </Panel>
    </SettingsPage>
  );
}

async function shareLogs(): Promise<void> {
  if ((await shareDiagLogs()) === "no_logs")
    Alert.alert(t("settings.sync.emptyTitle"), t("settings.diag.empty"));
}
