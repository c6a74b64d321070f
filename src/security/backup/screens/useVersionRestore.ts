/*
 * Takes one backup version through confirmation, unlocking and restoring, and reports the result.
 * After the confirmation, `openUnlock` chooses between the recovery key dialog, the PIN dialog and
 * a cloud restore that starts at once. The dialog state holds what is asked and for which version,
 * so a submitted PIN or key applies to the version the question was opened for. A failed cloud
 * restore can move the user on to the recovery key.
 */
import { useState } from "react";
import { t } from "../../../foundation/i18n/translate";
import { Alert } from "../../../foundation/trackedToolkit";
import { useLatest } from "../../../foundation/useLatest";
import { myUserId } from "../../../session/account/myUserId";
import { currentStay } from "../../../session/account/stay";
import { forgetRememberedPin, rememberedPin } from "../../../session/pin/rememberedPin";
import type { BackupVersion, SavedBackup } from "../../../wire/backup";
import { versionLine } from "../texts";
import { useBackupRestore } from "./useBackupRestore";

export type VersionRestore = ReturnType<typeof useVersionRestore>;

/** Leads from a version's row on the backup screen through the question and the unlocking to the result. */
export function useVersionRestore(backup: SavedBackup | null) {
  const restore = useBackupRestore(backup);
  const [dialog, setDialog] = useState<{ asks: "pin" | "recoveryKey"; version: BackupVersion }>();
  // `restoreCloud` waits for a long run, and its closure still holds the dialog of the render that
  // started it; this ref gives the current one.
  const latestDialog = useLatest(dialog);

  // The separate recovery key button is left out when the path is already "recovery", since the
  // main button then opens the same dialog.
  function startRestore(version: BackupVersion): void {
    const byKey = { text: t("backup.restore.byRecovery"), onPress: () => openUnlock(version, true) };
    Alert.alert(
      t("backup.restore.confirmTitle"),
      t("backup.restore.confirmText", { when: versionLine(version) }),
      [
        { text: t("common.cancel"), style: "cancel" },
        ...(restore.path === "recovery" ? [] : [byKey]),
        { text: t("backup.restore.action"), onPress: () => openUnlock(version, false) },
      ],
    );
  }

  function openUnlock(version: BackupVersion, byRecovery: boolean): void {
    restore.clearError();
    // With the path "cloudWithPin", a remembered PIN starts the restore at once, and without one
    // the PIN dialog opens.
    const pin = rememberedPin(myUserId()) ?? undefined;
    if (byRecovery || restore.path === "recovery") setDialog({ asks: "recoveryKey", version });
    else if (restore.path === "cloudWithPin" && !pin) setDialog({ asks: "pin", version });
    else void restoreCloud(version, pin);
  }

  async function restoreCloud(version: BackupVersion, pin?: string): Promise<void> {
    const stay = currentStay();
    const result = await restore.run(version, { kind: "cloud", pin }, () => setDialog(undefined));
    if (result.ok) return finishRestore(result.messages);
    if (result.remedy === "recoveryKey") return setDialog({ asks: "recoveryKey", version });
    // This matches a remembered PIN that has turned out wrong: it is forgotten and the user is
    // asked. A wrong PIN typed into the dialog differs from the remembered one and falls through.
    if (result.remedy === "pin" && pin === rememberedPin(stay.userId)) {
      forgetRememberedPin();
      return setDialog({ asks: "pin", version });
    }
    // An open PIN dialog shows the failure itself, but it may have been dismissed while the restore ran.
    if (latestDialog.current || stay.isOver) return;
    Alert.alert(t("backup.failedTitle"), result.error, [
      { text: t("common.cancel"), style: "cancel" },
      { text: t("backup.restore.useRecovery"), onPress: () => openUnlock(version, true) },
    ]);
  }

  // After a failure the dialog stays open, and the text for it is in the `error` that the hook
  // returns.
  async function submitRecoveryKey(recoveryKey: string): Promise<void> {
    const result = await restore.run(dialog?.version, { kind: "recovery", recoveryKey });
    if (result.ok) finishRestore(result.messages);
  }

  function finishRestore(count: number): void {
    setDialog(undefined);
    Alert.alert(t("backup.restore.doneTitle"), t("backup.restore.doneText", { count }));
  }

  return {
    ...restore,
    startRestore,
    asks: dialog?.asks,
    submitPin: (pin: string) => dialog && restoreCloud(dialog.version, pin),
    submitRecoveryKey,
    // Cancelling does not stop a running restore, so `restoreCloud` may still finish or fail after
    // this.
    cancel() {
      setDialog(undefined);
      restore.clearError();
    },
  };
}
