/*
 * Draws the backup progress bar from the switch store's progress, and nothing while that is null.
 */
import { BackupProgressBar } from "../../backup/BackupProgressBar";
import { usePrimarySwitchStore } from "../primarySwitchStore";

export function TransferProgress() {
  const progress = usePrimarySwitchStore((store) => store.progress);
  return progress && <BackupProgressBar progress={progress} />;
}
