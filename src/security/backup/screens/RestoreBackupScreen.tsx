/*
 * Offers a saved backup for restoring, and ends with the count of restored messages or with
 * leaving the screen. `useRestoreOffer` holds the choices, and the components here read them and
 * call back into it. Until something is restored, the screen shows the versions if there are
 * several, the key field if that path applies, and the buttons; afterwards it shows the result and
 * a done button. Whether the phone has its own history decides if the last button cancels or asks
 * to confirm a fresh start.
 */
import { t } from "../../../foundation/i18n/translate";
import {
  fontWeight,
  HERO_TITLE,
  makeStyles,
  spacing,
  useByScreen,
  useTheme,
} from "../../../foundation/theme";
import { ScrollView, Text, View } from "../../../foundation/trackedToolkit";
import { useSafeAreaInsets } from "../../../platform/safeArea";
import { closeScreen, useMainNavigation } from "../../../routes/routes";
import { Note } from "../../../uikit/forms/Note";
import { FORM_COLUMN } from "../../../uikit/frames/formColumn";
import { KeyboardFrame } from "../../../uikit/frames/KeyboardFrame";
import { useBackKey } from "../../../uikit/frames/useBackKey";
import { confirmDestructive } from "../../../uikit/modals/confirmDestructive";
import { Divided } from "../../../uikit/rows/settingsRows";
import {
  BrandMascot,
  IconCheck,
  InlineNotice,
  ListRow,
  Panel,
  PrimaryButton,
  SecondaryButton,
} from "../../../uikit/UiKit";
import type { SavedBackup } from "../../../wire/backup";
import { ErrorNote } from "../../ErrorNote";
import { lateHistoryLine } from "../../link/texts";
import { useLateHistoryStore } from "../../transfer/untilTaken";
import { BackupProgressBar } from "../BackupProgressBar";
import { useBackupStore } from "../backupStore";
import { savedBackupOf } from "../policy";
import { resolveRestore } from "../restoreAnswer";
import { backupStatusLine, versionLine, versionTitle } from "../texts";
import { BackupPinSheet } from "./BackupPinSheet";
import { RecoveryKeyField } from "./RecoveryKeyField";
import { type RestoreOffer, useRestoreOffer } from "./useRestoreOffer";

/** After a sign-in on a phone without the history, the user restores the saved backup or starts fresh. */
export function RestoreBackupScreen() {
  // The identity of this object matters: `useBackupRestore` looks for the restore path again
  // whenever it changes.
  const backup = useBackupStore((state) => savedBackupOf(state.remote));
  // Splitting off `Offer` lets its hooks take a backup that is never null; without a saved backup
  // nothing is rendered.
  return backup && <Offer backup={backup} />;
}

function Offer({ backup }: { backup: SavedBackup }) {
  const styles = useStyles();
  const hero = useByScreen(HERO_TITLE);
  const { top, bottom } = useSafeAreaInsets();
  const navigation = useMainNavigation();
  const offer = useRestoreOffer(backup);
  // Without its own history, the phone keeps the back handler on until the restore is done, and
  // `leaveKey` then merely resets the key choice and the error. With history, the handler is on
  // just while the user has chosen the key over another way.
  const hasOwnHistory = useBackupStore((state) => state.hasOwnHistory);
  // Zero is a valid count, so this compares with null: a restore of 0 messages still ends in the
  // done view.
  const isDone = offer.restoredMessages !== null;
  // Whoever has moved their chats should not start fresh for not knowing where those are.
  const lateLine = lateHistoryLine(useLateHistoryStore());
  // It leads back from the recovery key, but not out of an open question.
  useBackKey(!isDone && (offer.isKeyChosen || !hasOwnHistory), offer.leaveKey);

  // The PIN sheet gets the error just while it is open. Once the keys have turned out right,
  // `useRestoreOffer` closes the sheet, and the progress of the long work shows in `Choices`.
  return (
    <KeyboardFrame style={{ paddingTop: top, paddingBottom: bottom }}>
      <ScrollView keyboardShouldPersistTaps="handled" contentContainerStyle={styles.content}>
        <View style={styles.heading}>
          <BrandMascot height={120} />
          <Text accessibilityRole="header" textBreakStrategy="balanced" style={[styles.title, hero]}>
            {t(isDone ? "backup.restore.doneTitle" : "backup.restore.title")}
          </Text>
          <Note>
            {isDone
              ? t("backup.restore.doneText", { count: offer.restoredMessages })
              : backupStatusLine(backup)}
          </Note>
          {!isDone && lateLine && <InlineNotice text={lateLine} />}
        </View>
        {!isDone && backup.versions.length > 1 && <Versions backup={backup} offer={offer} />}
        <View style={styles.actions}>
          {isDone ? (
            <PrimaryButton title={t("common.done")} onPress={() => navigation.goBack()} />
          ) : (
            <Choices offer={offer} canCancel={hasOwnHistory} leave={() => closeScreen(navigation)} />
          )}
        </View>
      </ScrollView>
      <BackupPinSheet
        visible={offer.isPinOpen}
        busy={offer.busy}
        error={offer.isPinOpen ? offer.error : null}
        isPinWrong={offer.isPinWrong}
        onSubmit={offer.submitPin}
        onCancel={offer.cancelPin}
      />
    </KeyboardFrame>
  );
}

/**
 * The row index doubles as the selection, so the starting value 0 marks the first version in the
 * list. A press during a restore changes nothing, because `busy` short-circuits before `select`.
 */
function Versions({ backup, offer }: { backup: SavedBackup; offer: RestoreOffer }) {
  const { colors } = useTheme();
  return (
    <Panel>
      <Divided>
        {backup.versions.map((version, index) => (
          <ListRow
            key={version.backupId}
            variant="flat"
            title={versionTitle(index)}
            subtitle={versionLine(version)}
            selected={index === offer.selected}
            right={index === offer.selected && <IconCheck color={colors.brand} size={20} />}
            onPress={() => offer.busy || offer.select(index)}
          />
        ))}
      </Divided>
    </Panel>
  );
}

function Choices({ offer, canCancel, leave }: { offer: RestoreOffer; canCancel: boolean; leave(): void }) {
  // `path` is null until the way to open the backup has been found, and the main button stays
  // disabled till then. For "recovery", `isKeyChosen` tells two cases apart: true means the user
  // preferred the key and gets a hint and a way back; false means the phone has no other way, so a
  // notice explains why the key is needed.
  const { path, busy, progress, isKeyChosen } = offer;
  // The main button shows its spinner just while the PIN sheet is closed, since the open sheet is
  // given `busy` itself.
  return (
    <>
      {path === "recovery" && (
        <View>
          {!isKeyChosen && <InlineNotice text={t("backup.restore.needRecovery")} />}
          <RecoveryKeyField
            hint={isKeyChosen ? t("backup.restore.recoveryHint") : undefined}
            value={offer.typedKey}
            onChangeText={offer.typeKey}
          />
        </View>
      )}
      <ErrorNote text={offer.error} />
      {progress && <BackupProgressBar progress={progress} />}
      <PrimaryButton
        title={t("backup.restore.action")}
        disabled={!offer.canStart}
        loading={busy && !offer.isPinOpen}
        onPress={offer.start}
      />
      {path !== "recovery" && (
        <SecondaryButton title={t("backup.restore.useRecovery")} disabled={busy} onPress={offer.preferKey} />
      )}
      {isKeyChosen && <SecondaryButton title={t("common.back")} disabled={busy} onPress={offer.leaveKey} />}
      <SecondaryButton
        variant="ghost"
        title={t(canCancel ? "common.cancel" : "backup.restore.fresh")}
        disabled={busy}
        onPress={canCancel ? leave : () => confirmFreshStart(leave)}
      />
    </>
  );
}

function confirmFreshStart(leave: () => void): void {
  const question = {
    title: t("backup.restore.freshTitle"),
    message: t("backup.restore.freshText"),
    button: t("backup.restore.freshConfirm"),
  };
  // `leave` waits for the answer to be settled; if `resolveRestore` rejects, the screen stays open
  // and the question is still there.
  confirmDestructive(question, () => resolveRestore("freshStart").then(leave));
}

const useStyles = makeStyles(({ colors }) => ({
  content: { ...FORM_COLUMN, flexGrow: 1, justifyContent: "center", paddingVertical: spacing.xl },
  heading: { alignItems: "center", gap: spacing.sm, paddingHorizontal: spacing.xl },
  title: { marginTop: spacing.sm, color: colors.ink, fontWeight: fontWeight.bold, textAlign: "center" },
  actions: { gap: spacing.md, marginTop: spacing.xl, paddingHorizontal: spacing.lg },
}));
