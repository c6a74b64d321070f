/*
 * Tells the user in a dialog that the recovery key is new. Each way out only puts the news off in
 * the store, and the screen closes by itself once the store counts it as answered.
 */
import { t } from "../../../foundation/i18n/translate";
import { useIsFocused } from "../../../platform/navigation";
import { useMainNavigation } from "../../../routes/routes";
import { useCloseWhen } from "../../../routes/useCloseWhen";
import { PrimaryButton, SecondaryButton } from "../../../uikit/UiKit";
import { PromptDialog } from "../../PromptDialog";
import { useBackupStore } from "../backupStore";

/** The user may have written down another key than the new one. Every start tells them, until they have seen it. */
export function NewRecoveryKeyScreen() {
  const navigation = useMainNavigation();
  const { hasNewRecoveryKey, isNewRecoveryKeyPutOff, putOffNewRecoveryKey } = useBackupStore();
  const isAnswered = !hasNewRecoveryKey || isNewRecoveryKeyPutOff;
  // The dialog hides while another screen is in front, so it cannot cover that one.
  const isInFront = useIsFocused();
  useCloseWhen(isAnswered);

  // Putting the news off leads to the closing, and the backup screen has its own notice with the
  // key.
  function openBackup(): void {
    putOffNewRecoveryKey();
    navigation.popTo("Backup");
  }

  return (
    <PromptDialog
      visible={isInFront && !isAnswered}
      title={t("backup.recoveryNewTitle")}
      hint={t("backup.recoveryNewText")}
      onClose={putOffNewRecoveryKey}
    >
      <PrimaryButton title={t("backup.showRecoveryKey")} onPress={openBackup} />
      <SecondaryButton title={t("pin.setup.later")} onPress={putOffNewRecoveryKey} />
    </PromptDialog>
  );
}
