/*
 * Carries out the backup screen's longer actions: making a backup, showing the recovery key and
 * replacing it. The returned actions turn a failure into an alert unless `isWorthAnAlert` filters
 * it out. Making a backup and replacing the key first pass `mayReplaceSavedCopy`, which may lead
 * the user to a restore instead. Showing and replacing both end in the shown key, which opens the
 * dialog until it is cleared.
 */
import { useCallback, useState } from "react";
import { StayOverError } from "../../../foundation/errors/stayOverError";
import { t } from "../../../foundation/i18n/translate";
import { Alert } from "../../../foundation/trackedToolkit";
import { now } from "../../../platform/clock";
import { useFocusEffect } from "../../../platform/navigation";
import { useMyUserId } from "../../../session/account/myUserId";
import { currentStay } from "../../../session/account/stay";
import { confirmDestructive } from "../../../uikit/modals/confirmDestructive";
import type { BackupVersion } from "../../../wire/backup";
import { runBackupNow } from "../backupService";
import { backupStoreOf, useBackupStore } from "../backupStore";
import { formatRecoveryKey } from "../keys/backupCrypto";
import { type CloudKeyStatus, cloudKeyStatus } from "../keys/keyStorage";
import type { KeyNews } from "../keys/recoveryKey";
import { noteRecoveryKeySeen, noteRecoveryKeyShown, readRecoveryKeyRecord } from "../keys/recoveryKeyStorage";
import { type AskPin, BackupPinRequiredError } from "../pinEntry";
import { isSavedBackupProtected, savedBackupOf } from "../policy";
import { recoveryKeyToShow } from "../recoveryKeyToShow";
import { refreshBackupState, refreshRemote } from "../restoreQuestion";
import { backupErrorText } from "../texts";

interface BackupActionsOptions {
  /**
   * Also decides what happens when there is no key to show: true offers to replace it, false gives
   * a plain notice.
   */
  makesBackups: boolean;
  askPin: AskPin;
  startRestore(version: BackupVersion): void;
}

/** A missing PIN shows as a notice on the screen, and a user who has signed out is told nothing. */
const isWorthAnAlert = (error: unknown) =>
  !(error instanceof BackupPinRequiredError || error instanceof StayOverError);

function alertBackupFailure(error: unknown): void {
  if (isWorthAnAlert(error)) Alert.alert(t("backup.failedTitle"), backupErrorText(error));
}

/** Makes a backup, and shows or replaces the recovery key. */
export function useBackupActions({ makesBackups, askPin, startRestore }: BackupActionsOptions) {
  const userId = useMyUserId();
  const [cloudStatus, setCloudStatus] = useState<CloudKeyStatus>("synced");
  // The key is kept already formatted, as both places that set it go through `formatRecoveryKey`.
  const [shownKey, setShownKey] = useState<{ key: string; news: KeyNews } | null>(null);

  // The empty dependency list keeps the callback the same between renders, so the checks run on
  // focus and not after each render.
  useFocusEffect(
    useCallback(() => {
      void refreshBackupState();
      void cloudKeyStatus().then(setCloudStatus);
    }, []),
  );

  /** A state that has not arrived yet must not pass for "no backup". */
  async function knownRemote() {
    // The stay is taken once, before the await, so the store and the refresh belong to the same
    // sign-in even if the user signs out in between.
    const stay = currentStay();
    return useBackupStore.getState().remote ?? refreshRemote(stay, await backupStoreOf(stay));
  }

  /** There is no way to overwrite a protected backup: the user can only restore it. */
  async function mayReplaceSavedCopy(): Promise<boolean> {
    const remote = await knownRemote();
    // `remote` comes after the spread on purpose: it replaces the store's value, which may have
    // been null when `knownRemote` had to fetch.
    if (!isSavedBackupProtected({ ...useBackupStore.getState(), remote, now: now() })) return true;
    const newest = savedBackupOf(remote)?.versions[0];
    Alert.alert(t("backup.overwriteTitle"), t("backup.overwriteText"), [
      { text: t("common.cancel"), style: "cancel" },
      ...(newest ? [{ text: t("backup.restoreFromCopy"), onPress: () => startRestore(newest) }] : []),
    ]);
    // This is also the result when the user picks the restore: the caller stops at once, and the
    // alert's button carries on by itself.
    return false;
  }

  async function backupNow(): Promise<void> {
    if (!(await mayReplaceSavedCopy())) return;
    const outcome = await runBackupNow({ askPin });
    // An empty outcome ends quietly here, whereas `rotateRecoveryKey` reports it as a failed
    // replacement.
    if (!outcome) return;
    setCloudStatus(outcome.cloudStatus);
    // Past this line the run has finished but the key is not synced to the cloud, so the alert
    // offers the recovery key as another way in.
    if (outcome.cloudSynced) return;
    const text = t(outcome.cloudStatus === "noScreenLock" ? "backup.noScreenLock" : "backup.localOnlyText");
    Alert.alert(t("backup.localOnlyTitle"), text, [
      { text: t("common.done"), style: "cancel" },
      { text: t("backup.showRecoveryKey"), onPress: () => void showRecoveryKey().catch(alertBackupFailure) },
    ]);
  }

  async function showRecoveryKey(): Promise<void> {
    const key = await recoveryKeyToShow(knownRemote, makesBackups, askPin);
    // The showing is noted before the record is read, so `news` comes from the record as it stands
    // after that write.
    if (key) await noteRecoveryKeyShown(userId);
    const { news } = await readRecoveryKeyRecord(userId);
    if (key) return setShownKey({ key: formatRecoveryKey(key), news });
    if (!makesBackups) return Alert.alert(t("backup.recoveryTitle"), t("backup.notPrimary"));
    Alert.alert(t("backup.recoveryTitle"), t("backup.recoveryElsewhere"), [
      { text: t("common.done"), style: "cancel" },
      { text: t("backup.recoveryRotate"), onPress: () => void confirmRotate().catch(alertBackupFailure) },
    ]);
  }

  // Besides closing the dialog, this clears the new-key flag in the store and notes in storage
  // that the key was seen; the last is not waited for.
  function hideKey(): void {
    setShownKey(null);
    useBackupStore.getState().setHasNewRecoveryKey(false);
    void noteRecoveryKeySeen(userId);
  }

  async function confirmRotate(): Promise<void> {
    // The dialog closes before the overwrite alert or the confirmation can appear. It is cleared
    // directly and not through `hideKey`, so the key is not marked as seen.
    setShownKey(null);
    if (!(await mayReplaceSavedCopy())) return;
    confirmDestructive(
      { title: t("backup.rotateTitle"), message: t("backup.rotateText"), button: t("backup.recoveryRotate") },
      rotateRecoveryKey,
    );
  }

  // It catches its own errors because `confirmDestructive` calls it later, outside the `catch`
  // that the returned `confirmRotate` adds.
  async function rotateRecoveryKey(): Promise<void> {
    try {
      // Replacing the key is a backup run with a flag, which is why the saved copy had to be
      // replaceable first.
      const made = await runBackupNow({ rotateRecoveryKey: true, askPin });
      if (made) return setShownKey({ key: formatRecoveryKey(made.recoveryKey), news: "replaced" });
      Alert.alert(t("backup.rotateFailedTitle"), t("backup.rotateFailedText"));
    } catch (error) {
      if (!isWorthAnAlert(error)) return;
      const text = `${backupErrorText(error)}\n\n${t("backup.rotateFailedText")}`;
      Alert.alert(t("backup.rotateFailedTitle"), text);
    }
  }

  return {
    cloudStatus,
    shownKey,
    hideKey,
    backupNow: () => backupNow().catch(alertBackupFailure),
    showRecoveryKey: () => showRecoveryKey().catch(alertBackupFailure),
    confirmRotate: () => confirmRotate().catch(alertBackupFailure),
  };
}
