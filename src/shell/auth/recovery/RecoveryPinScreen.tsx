/*
 * Shows the PIN step of a recovery: the cells, the lines about waiting or a pending reset, and the
 * buttons to send the PIN or to ask for its reset. Requests and their outcomes belong to
 * useRecoveryPin, while this code works out from the draft and the remaining pause what may be
 * pressed and which lines appear. A refused PIN writes a pause to the draft, which comes back here
 * as pinRetryAt and locks the cells.
 */
import { t } from "../../../foundation/i18n/translate";
import { spacing } from "../../../foundation/theme";
import { StyleSheet, View } from "../../../foundation/trackedToolkit";
import { isValidPin, PIN_LENGTH } from "../../../session/pin/pinRules";
import { pinWaitLine } from "../../../session/pin/pinTexts";
import { useRecoveryDraftStore } from "../../../session/signIn/recoveryDraft";
import { recoveryPinView } from "../../../session/signIn/recoveryRules";
import { Note } from "../../../uikit/forms/Note";
import { confirmDestructive } from "../../../uikit/modals/confirmDestructive";
import { usePinPause } from "../../../uikit/timers/usePinPause";
import { AuthStep, PinCells, PrimaryButton, SecondaryButton } from "../../../uikit/UiKit";
import { type PinStepProps, useRecoveryPin } from "./useRecoveryPin";

/** The PIN shows that it is the owner who recovers the account, not somebody who has read the mailbox. */
export function RecoveryPinScreen() {
  const draft = useRecoveryDraftStore((state) => state.draft);
  // The step needs an accepted code and a chosen password. Checking both here also lets them be
  // passed on as plain strings, which the step's props require.
  if (!draft?.code || !draft.newPassword) return null;
  return <RecoveryPinStep draft={draft} code={draft.code} newPassword={draft.newPassword} />;
}

function RecoveryPinStep(props: PinStepProps) {
  const { pinState, pinRetryAt, codeIssuedAt } = props.draft;
  const { pin, typePin, errorText, shakeKey, sending, resetting, send, requestReset } = useRecoveryPin(props);
  const waitSeconds = usePinPause(pinRetryAt);
  const { restartLine, pendingLine, postponeLine, canForget } = recoveryPinView(
    pinState,
    waitSeconds,
    codeIssuedAt,
  );
  const paused = waitSeconds > 0;
  // With a four-digit PIN, 246 keeps the button disabled and 2468 enables it, provided that no
  // pause is running and no reset is being requested. A send in progress is left out, since the
  // button shows that through its loading state.
  const canSend = isValidPin(pin) && !paused && !resetting;

  function submit(): void {
    // The cells can submit without the button, so the conditions are checked again here, together
    // with a send that is already running.
    if (canSend && !sending) void send(pin);
  }

  return (
    <AuthStep title={t("auth.recovery.pinTitle")} subtitle={t("auth.recovery.pinHint")}>
      <PinCells
        accessibilityLabel={t("auth.recovery.pinTitle")}
        length={PIN_LENGTH}
        value={pin}
        onChange={typePin}
        onSubmit={submit}
        error={errorText !== null}
        shakeKey={shakeKey}
        disabled={paused}
      />
      <View style={styles.lines}>
        {errorText ? (
          <Note tone="danger" accessibilityRole="alert">
            {errorText}
          </Note>
        ) : null}
        {paused && <Note>{restartLine ?? pinWaitLine(waitSeconds)}</Note>}
        {pendingLine ? <Note>{pendingLine}</Note> : null}
        {postponeLine ? <Note>{postponeLine}</Note> : null}
      </View>
      <View style={styles.actions}>
        <PrimaryButton
          title={t("auth.recovery.pinSubmit")}
          disabled={!canSend}
          loading={sending}
          onPress={submit}
        />
        {canForget && (
          <SecondaryButton
            variant="ghost"
            title={t("auth.recovery.pinForgot")}
            disabled={sending || resetting}
            onPress={() => confirmReset(requestReset)}
          />
        )}
      </View>
    </AuthStep>
  );
}

/**
 * The reset request is handed over as a callback, so pressing the forgotten-PIN button sends
 * nothing until the user confirms.
 */
function confirmReset(onConfirm: () => unknown): void {
  confirmDestructive(
    {
      title: t("auth.recovery.pinResetTitle"),
      message: t("auth.recovery.pinResetText"),
      button: t("auth.recovery.pinResetConfirm"),
    },
    onConfirm,
  );
}

const styles = StyleSheet.create({
  // Room for one line is kept, so that the cells do not jump when a PIN is refused.
  lines: { minHeight: 52, gap: spacing.sm, paddingVertical: spacing.lg },
  actions: { gap: spacing.sm },
});
