/*
 * Shows a row for a soft update and opens the store when it is pressed. Any other kind of decision
 * renders nothing.
 */
import { t } from "../../../foundation/i18n/translate";
import { Alert } from "../../../foundation/trackedToolkit";
import { useUpdateMode } from "../../../session/config/useUpdateMode";
import { SettingsRow } from "../../../uikit/rows/settingsRows";
import { IconDownload, Panel } from "../../../uikit/UiKit";
import { tryOpenStore } from "../../overlays/useOpenStore";

/** Only for an update that may wait: one that may not is the update gate's business. */
export function UpdateAppRow() {
  const decision = useUpdateMode();
  // The check also narrows the decision's type, so `storeUrl` is read below only from a soft one.
  if (decision.kind !== "soft") return null;
  return (
    <Panel>
      <SettingsRow
        Icon={IconDownload}
        tone="cta"
        title={t("update.row")}
        subtitle={t("update.softTitle")}
        chevron
        onPress={() => openStore(decision.storeUrl)}
      />
    </Panel>
  );
}

async function openStore(storeUrl: string): Promise<void> {
  // The user hears of the attempt only when it resolves to false.
  if (!(await tryOpenStore(storeUrl))) Alert.alert(t("update.openFailed"));
}
