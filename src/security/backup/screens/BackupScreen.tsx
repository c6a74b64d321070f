/*
 * Shows the saved backup and the keys to it, and starts backups, restores and the display of the
 * recovery key. What is shown comes from the backup, chat and account stores, while the work is
 * done by hooks: one runs restores, one the other actions, and one turns a request for the PIN
 * into an open sheet. The restore's start is shared by the versions panel and the actions. A PIN
 * asked for by an action and one asked for by a restore have separate sheets, because their
 * answers go to different places.
 */
import { useChatStore } from "../../../chatdata/chatData";
import { t } from "../../../foundation/i18n/translate";
import { spacing } from "../../../foundation/theme";
import { StyleSheet, View } from "../../../foundation/trackedToolkit";
import { cloudKeyStaysInBrowser } from "../../../platform/cloudKey";
import { useMainNavigation } from "../../../routes/routes";
import { useAuthStore } from "../../../session/account/authStore";
import { SettingsPage } from "../../../uikit/frames/SettingsPage";
import { Divided, SettingsRow } from "../../../uikit/rows/settingsRows";
import {
  IconKey,
  IconShield,
  InlineNotice,
  Panel,
  PrimaryButton,
  SecondaryButton,
} from "../../../uikit/UiKit";
import type { SavedBackup } from "../../../wire/backup";
import { BackupProgressBar } from "../BackupProgressBar";
import { useBackupStore } from "../backupStore";
import type { CloudKeyStatus } from "../keys/keyStorage";
import { type BackupPinReason, backsUpOnThisDevice, savedBackupOf } from "../policy";
import { backupPinLine, backupPinReasonText } from "../texts";
import { BackupPinSheet } from "./BackupPinSheet";
import { RecoveryKeyEntrySheet } from "./RecoveryKeyEntrySheet";
import { RecoveryKeyModal } from "./RecoveryKeyModal";
import { useBackupActions } from "./useBackupActions";
import { usePinQuestion } from "./usePinQuestion";
import { useVersionRestore, type VersionRestore } from "./useVersionRestore";
import { VersionsPanel } from "./VersionsPanel";

/** On a device that makes no backups, the screen only shows what there is. */
export function BackupScreen() {
  const { remote, activity, progress, pinNeeded, hasNewRecoveryKey } = useBackupStore();
  const e2eeState = useChatStore((state) => state.e2eeState);
  // Two stores decide this together: the encryption state must be "this-device" and the account
  // must not be linked.
  const makesBackups = useAuthStore((state) => backsUpOnThisDevice(e2eeState, state.linked));
  // This is null both before the server's state is known and when nothing is saved.
  const backup = savedBackupOf(remote);
  const restore = useVersionRestore(backup);
  // An undefined reason means that no question is open. The sheet below settles the question with
  // the PIN, or with null on cancel, which provedPin treats as declined.
  const { reason, askPin, answerPin } = usePinQuestion();
  const actions = useBackupActions({ makesBackups, askPin, startRestore: restore.startRestore });

  // A restore keeps its own busy flag beside the store's activity, so both must be quiet before
  // another run may start.
  const isIdle = activity === "idle" && !restore.busy;
  // The sheet for the recovery key draws the restore's progress itself, so the page shows none
  // while it is open. The PIN sheet has no bar, so a restore by PIN is shown on the page, ahead of
  // the store's own progress.
  const shownProgress = restore.asks === "recoveryKey" ? null : (restore.progress ?? progress);

  // The notice about a needed PIN simply starts a backup again. The notice about a key kept in the
  // browser waits while the recovery key is new, as that news has its own notice. A new recovery
  // key can be made only where backups are made and nothing is running.
  return (
    <SettingsPage>
      <VersionsPanel makesBackups={makesBackups} isIdle={isIdle} onRestore={restore.startRestore} />
      <View style={styles.block}>
        <PrimaryButton
          title={t("backup.now")}
          loading={activity === "backingUp"}
          disabled={!isIdle || !makesBackups}
          onPress={actions.backupNow}
        />
        {shownProgress && <BackupProgressBar progress={shownProgress} />}
      </View>
      {pinNeeded && makesBackups && (
        <View style={styles.notice}>
          <InlineNotice text={backupPinReasonText(pinNeeded).notice} />
          <SecondaryButton
            title={t("backup.pinNeeded.action")}
            disabled={!isIdle}
            onPress={actions.backupNow}
          />
        </View>
      )}
      {hasNewRecoveryKey && (
        <View style={styles.notice}>
          <InlineNotice text={t("backup.recoveryNewText")} />
          <SecondaryButton title={t("backup.showRecoveryKey")} onPress={actions.showRecoveryKey} />
        </View>
      )}
      <DeviceNotices isViewer={!makesBackups && e2eeState !== "unknown"} cloudStatus={actions.cloudStatus} />
      {cloudKeyStaysInBrowser && makesBackups && backup && !hasNewRecoveryKey && (
        <View style={styles.notice}>
          <InlineNotice text={t("backup.localOnlyText")} />
        </View>
      )}
      <KeysPanel backup={backup} pinNeeded={pinNeeded} onShowKey={actions.showRecoveryKey} />

      <RecoveryKeyModal
        recoveryKey={actions.shownKey?.key ?? null}
        news={actions.shownKey?.news ?? "known"}
        onRotate={makesBackups && isIdle ? actions.confirmRotate : undefined}
        onClose={actions.hideKey}
      />
      <BackupPinSheet
        visible={reason !== undefined}
        reason={reason}
        onSubmit={answerPin}
        onCancel={() => answerPin(null)}
      />
      <RestoreDialogs restore={restore} />
    </SettingsPage>
  );
}

/**
 * The caller leaves isViewer false while the encryption state is unknown, so the notice about
 * another phone does not appear too early.
 */
interface DeviceNoticesProps {
  /** Another phone makes the backups. */
  isViewer: boolean;
  cloudStatus: CloudKeyStatus;
}

/**
 * The early return keeps an empty block from leaving its margin on the page. A viewer passes it
 * even with a synced cloud key, and can see a cloud notice below its own.
 */
function DeviceNotices({ isViewer, cloudStatus }: DeviceNoticesProps) {
  if (!isViewer && cloudStatus === "synced") return null;
  return (
    <View style={styles.notice}>
      {isViewer && <InlineNotice text={t("backup.notPrimary")} />}
      {cloudStatus === "noScreenLock" && <InlineNotice text={t("backup.noScreenLock")} />}
      {cloudStatus === "unavailable" && <InlineNotice text={t("backup.noCloud")} />}
    </View>
  );
}

interface KeysPanelProps {
  backup: SavedBackup | null;
  /**
   * The PIN row words this together with the backup's own PIN state.
   */
  pinNeeded: BackupPinReason | null;
  onShowKey(): unknown;
}

/**
 * The recovery key row is there even without a backup, since recoveryKeyToShow can choose a key
 * before the first one. The PIN row needs a saved backup to describe, and leads to the security
 * settings instead of changing anything here.
 */
function KeysPanel({ backup, pinNeeded, onShowKey }: KeysPanelProps) {
  const { navigate } = useMainNavigation();
  return (
    <Panel>
      <Divided>
        <SettingsRow
          Icon={IconKey}
          title={t("backup.recoveryTitle")}
          subtitle={t("backup.recoveryHint")}
          chevron
          onPress={onShowKey}
        />
        {backup && (
          <SettingsRow
            Icon={IconShield}
            title={t("security.pinTitle")}
            subtitle={`${backupPinLine(backup.pin, pinNeeded)}\n${t("backup.pinInSecurity")}`}
            chevron
            onPress={() => navigate("SettingsSecurity")}
          />
        )}
      </Divided>
    </Panel>
  );
}

/**
 * What the restore asks for opens one of the two sheets at most, so they can share the busy flag,
 * the error and the cancel. No reason is given to the PIN sheet, which then falls back to its
 * general hint.
 */
function RestoreDialogs({ restore }: { restore: VersionRestore }) {
  const { asks, busy, error, cancel } = restore;
  return (
    <>
      <BackupPinSheet
        visible={asks === "pin"}
        busy={busy}
        error={error}
        isPinWrong={restore.isPinWrong}
        onSubmit={restore.submitPin}
        onCancel={cancel}
      />
      <RecoveryKeyEntrySheet
        visible={asks === "recoveryKey"}
        busy={busy}
        error={error}
        progress={restore.progress}
        onSubmit={restore.submitRecoveryKey}
        onCancel={cancel}
      />
    </>
  );
}

const styles = StyleSheet.create({
  block: { gap: spacing.md, marginTop: spacing.md, marginHorizontal: spacing.lg },
  notice: { marginTop: spacing.lg, marginHorizontal: spacing.lg },
});
