/*
 * Draws the entry of an account proof, either as PIN cells or as a mailed code, with the caller's
 * send button beneath. The state lives in the entry made by useAccountProof, so the form keeps
 * nothing itself and hands typed digits straight back. The last digit also reaches the caller
 * through onPin or onCode, which lets a proof go off without a press of the button.
 */
import type { ReactNode } from "react";
import { t } from "../../../foundation/i18n/translate";
import { spacing } from "../../../foundation/theme";
import { StyleSheet, View } from "../../../foundation/trackedToolkit";
import { isValidPin, PIN_LENGTH } from "../../../session/pin/pinRules";
import { pinWaitLine } from "../../../session/pin/pinTexts";
import { TextButton } from "../../../uikit/buttons/TextButton";
import { Note } from "../../../uikit/forms/Note";
import { InlineNotice, OtpSlots, PinCells, SecondaryButton } from "../../../uikit/UiKit";
import { DEFAULT_EMAIL_CODE_LENGTH } from "./proofRules";
import type { AccountProofEntry } from "./useAccountProof";

interface ProofFormProps {
  entry: AccountProofEntry;
  disabled?: boolean;
  /** These are called with the last digit. */
  onPin(pin: string): unknown;
  /**
   * When left out, a complete code stays in the entry until the caller's button sends it.
   */
  onCode?(code: string): unknown;
  /** The button that sends the proof. */
  children: ReactNode;
}

export function ProofForm({ children, ...props }: ProofFormProps) {
  return (
    <View style={styles.form}>
      {props.entry.kind === "pin" ? <PinProof {...props} /> : <CodeProof {...props} />}
      {children}
    </View>
  );
}

function PinProof({ entry, disabled, onPin }: Omit<ProofFormProps, "children">) {
  const { pin, pauseSeconds } = entry;

  // The digits go to onPin as an argument because the state set by typePin is seen only at the
  // next render. A proof built from the state at this moment would lack the last digit.
  function type(digits: string): void {
    entry.typePin(digits);
    if (isValidPin(digits)) onPin(digits);
  }

  return (
    <>
      <PinCells
        accessibilityLabel={t("security.passwordPinLabel")}
        length={PIN_LENGTH}
        value={pin.digits}
        onChange={type}
        error={pin.isRefused}
        shakeKey={pin.refusals}
        disabled={disabled || pauseSeconds > 0}
      />
      {pauseSeconds > 0 && <Note>{pinWaitLine(pauseSeconds)}</Note>}
    </>
  );
}

function CodeProof({ entry, onCode }: Omit<ProofFormProps, "children">) {
  const { sent, resendSeconds: seconds, isRequesting, requestCode } = entry;
  // Nothing can be typed before a code was requested. The entry also drops sent when the server
  // rejects its authHash, which brings this button back.
  if (!sent) {
    return (
      <SecondaryButton title={t("security.passwordGetCode")} loading={isRequesting} onPress={requestCode} />
    );
  }
  return (
    <>
      <View>
        <InlineNotice
          text={t(sent.delivered ? "security.passwordCodeSent" : "security.passwordCodeNotDelivered")}
        />
        <OtpSlots
          length={sent.length ?? DEFAULT_EMAIL_CODE_LENGTH}
          value={entry.code}
          onChange={entry.typeCode}
          onComplete={onCode}
        />
      </View>
      <TextButton
        title={seconds > 0 ? t("security.passwordResendIn", { seconds }) : t("security.passwordResend")}
        disabled={seconds > 0 || isRequesting}
        onPress={requestCode}
      />
    </>
  );
}

const styles = StyleSheet.create({ form: { gap: spacing.lg } });
