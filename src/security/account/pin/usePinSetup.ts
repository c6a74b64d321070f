/*
 * Drives the entry of a PIN from the first digit to the finished change. Typed digits pass through
 * one gate, which checks the current PIN with the server or moves the flow on. The last step
 * starts the change or the removal, after asking the user where something would be lost. Requests
 * share one busy flag and one failure handler, which starts the flow again.
 */
import { useEffect, useState } from "react";
import { t } from "../../../foundation/i18n/translate";
import { Alert } from "../../../foundation/trackedToolkit";
import { useAuthStore } from "../../../session/account/authStore";
import { accountPinApi } from "../../../session/pin/accountPinApi";
import { useAccountPinStore } from "../../../session/pin/accountPinStore";
import { advancePinFlow, type PinFlowMode, startPinFlow } from "../../../session/pin/pinFlow";
import { isValidPin, pinNeedsCurrent, pinPauseFromError } from "../../../session/pin/pinRules";
import { pinErrorText } from "../../../session/pin/pinTexts";
import { whileBusy } from "../../../uikit/forms/busyFlag";
import { usePinPause } from "../../../uikit/timers/usePinPause";
import { backupErrorText } from "../../backup/texts";
import { applyAccountPin, removeAccountPin, wouldCloseBackup } from "./accountPin";

/**
 * Leads through the current PIN, the new one and its repeat. Every failure goes back to the first step. The end is
 * `close` after a change, and `leave` when the user thinks better of it.
 */
export function usePinSetup(mode: PinFlowMode, required: boolean, close: () => void, leave: () => void) {
  const [flow, setFlow] = useState(() => startPinFlow(mode));
  const [pin, setPin] = useState("");
  const [error, setError] = useState<string | null>(null);
  const [shakeKey, setShakeKey] = useState(0);
  const [busy, setBusy] = useState(false);
  const pause = usePinPause(useAccountPinStore((store) => store.retryAt));
  // A pause after wrong attempts blocks only the step that asks for the current PIN. The steps for
  // a new one stay open.
  const isLocked = flow.step === "current" && pause > 0;
  const canSend = (digits: string) => isValidPin(digits) && !busy && !isLocked;

  // A required setup first looks whether a PIN is already there, and restartWith looks again after
  // a failure.
  useEffect(() => {
    if (required) void leaveIfPinIsSet();
  }, [required]);

  function fail(text: string): void {
    setError(text);
    setShakeKey((key) => key + 1);
    setPin("");
  }

  // An error that pinErrorText knows is a refusal of the PIN and also starts the pause. For
  // anything else it gives no text, and the message comes from the backup's errors.
  function restartWith(failure: unknown): void {
    setFlow(startPinFlow(mode));
    const refusal = pinErrorText(failure);
    if (refusal) useAccountPinStore.getState().pause(pinPauseFromError(failure));
    fail(refusal ?? backupErrorText(failure));
    if (required) void leaveIfPinIsSet();
  }

  const send = (request: () => Promise<unknown>) => void whileBusy(setBusy, request, restartWith);

  function next(digits: string): void {
    if (!canSend(digits)) return;
    // The current PIN is checked before the flow moves on, so a wrong one shows up here and not
    // after the user has thought up a new one.
    if (flow.step === "current") send(() => accountPinApi.check(digits).then(() => advance(digits)));
    else advance(digits);
  }

  // The order matters: the old error is cleared first and a mismatch reported last, or the
  // clearing would wipe out the new message. On a mismatch the flow is still replaced by the one
  // in the result.
  function advance(digits: string): void {
    const result = advancePinFlow(flow, digits);
    setPin("");
    setError(null);
    if (result.kind === "done") finish(result);
    else setFlow(result.flow);
    if (result.kind === "mismatch") fail(t("pin.setup.mismatch"));
  }

  // No new PIN means a removal, with the current PIN as its proof. A removal is confirmed before
  // anything is sent.
  function finish({ pin: newPin, currentPin = "" }: { pin?: string; currentPin?: string }): void {
    const change = () => (newPin ? applyAccountPin(newPin, currentPin) : removeAccountPin({ currentPin }));
    const sendChange = () =>
      send(async () => {
        // This is asked before the change, so a refusal leaves both the PIN and the backup as they
        // were.
        if ((await wouldCloseBackup(currentPin)) && !(await isClosingConfirmed())) return leave();
        await change();
        close();
      });
    if (newPin) sendChange();
    else confirmRemoval(sendChange, leave);
  }

  // Digits are ignored during a request, so that the flow it started from stays the same. An
  // emptied field keeps its error on show. The digits are passed on directly because the pin state
  // still holds the old value in this render; a valid PIN thus goes on without the button.
  function type(digits: string): void {
    if (busy) return;
    setPin(digits);
    if (digits) setError(null);
    next(digits);
  }

  return {
    flow,
    pin,
    type,
    error,
    shakeKey,
    busy,
    pause,
    isLocked,
    canGoOn: canSend(pin),
    goOn: () => next(pin),
  };
}

/** The PIN may have been set by a call whose answer was lost. */
async function leaveIfPinIsSet(): Promise<void> {
  await useAccountPinStore.getState().load();
  if (pinNeedsCurrent(useAccountPinStore.getState().state)) useAuthStore.getState().markPinSet();
}

/**
 * The promise settles only through a button. If the alert could be dismissed otherwise, the
 * request would wait forever and the screen would stay busy.
 */
function isClosingConfirmed(): Promise<boolean> {
  return new Promise((resolve) =>
    Alert.alert(
      t("backup.screenTitle"),
      t("pin.closesBackupText"),
      [
        { text: t("common.cancel"), style: "cancel", onPress: () => resolve(false) },
        { text: t("common.continue"), style: "destructive", onPress: () => resolve(true) },
      ],
      { cancelable: false },
    ),
  );
}

/**
 * It cannot be dismissed past its buttons either, so the finished flow always ends in a removal or
 * a cancel.
 */
function confirmRemoval(remove: () => void, cancel: () => void): void {
  Alert.alert(
    t("security.pinRemoveTitle"),
    t("security.pinRemoveText"),
    [
      { text: t("common.cancel"), style: "cancel", onPress: cancel },
      { text: t("security.pinRemove"), style: "destructive", onPress: remove },
    ],
    { cancelable: false },
  );
}
