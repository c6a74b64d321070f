/*
 * Confirms the switch with the account PIN, which is sent as soon as its last digit is typed. A
 * refused PIN marks and shakes the cells and starts a pause, during which they are locked; another
 * failure is shown as an alert. The pause lives in the account PIN store, so it also holds for a
 * card that is mounted later. On success the PIN is remembered before the switch is read anew,
 * because that read may take the phone to its next step.
 */
import { useState } from "react";
import { t } from "../../../foundation/i18n/translate";
import { useTheme } from "../../../foundation/theme";
import { myUserId } from "../../../session/account/myUserId";
import { useAccountPinStore } from "../../../session/pin/accountPinStore";
import { PIN_LENGTH, pinPauseFromError } from "../../../session/pin/pinRules";
import { pinErrorText, pinWaitLine } from "../../../session/pin/pinTexts";
import { rememberPin } from "../../../session/pin/rememberedPin";
import { Note } from "../../../uikit/forms/Note";
import { usePinPause } from "../../../uikit/timers/usePinPause";
import { IconCard, IconKey, PinCells } from "../../../uikit/UiKit";
import { primarySwitchApi } from "../primarySwitchApi";
import { refreshPrimarySwitch } from "../refreshPrimarySwitch";
import { alertSwitchFailure, type SwitchAction } from "./useSwitchAction";

export function PinCard({ switchId, action: { busy, run } }: { switchId: string; action: SwitchAction }) {
  const { colors } = useTheme();
  const pauseSeconds = usePinPause(useAccountPinStore((store) => store.retryAt));
  const [pin, setPin] = useState("");
  // The mark goes with the next digit, while the count below only grows. Each refusal thus gives a
  // new shakeKey, also when two follow each other, and from the first one on the cells ask for the
  // focus.
  const [isRefused, setRefused] = useState(false);
  const [refusals, setRefusals] = useState(0);
  const isLocked = busy || pauseSeconds > 0;

  async function confirm(typed: string): Promise<void> {
    // Read before the request, so that the PIN is kept for the user who typed it, whatever happens
    // to the session meanwhile.
    const userId = myUserId();
    try {
      const { data } = await primarySwitchApi.confirmPin(switchId, typed);
      if (data.type !== "primarySwitchCompleted") return;
      // The backup is protected by the same PIN, and its restore comes next.
      if (userId) rememberPin(userId, typed);
    } catch (error) {
      setPin("");
      if (pinErrorText(error) !== null) return showRefusal(error);
      alertSwitchFailure(error);
    }
    // It is reached after a success and after a failure that is not about the PIN, when the switch
    // may have changed on the server. A refused PIN and an unfinished switch return earlier.
    await refreshPrimarySwitch();
  }

  function showRefusal(error: unknown): void {
    useAccountPinStore.getState().pause(pinPauseFromError(error));
    setRefused(true);
    setRefusals((count) => count + 1);
  }

  function type(digits: string): void {
    setPin(digits);
    // Emptying the field after a refusal must not remove the mark, so only a typed digit does.
    if (digits) setRefused(false);
    if (digits.length === PIN_LENGTH && !isLocked) void run(() => confirm(digits));
  }

  return (
    <IconCard
      icon={<IconKey color={colors.brand} size={22} />}
      title={t("primarySwitch.pinTitle")}
      text={t("primarySwitch.pinHint")}
    >
      <PinCells
        value={pin}
        onChange={type}
        length={PIN_LENGTH}
        error={isRefused}
        shakeKey={refusals}
        accessibilityLabel={t("primarySwitch.pinTitle")}
        autoFocus={refusals > 0}
        disabled={isLocked}
      />
      {pauseSeconds > 0 && <Note tone="danger">{pinWaitLine(pauseSeconds)}</Note>}
    </IconCard>
  );
}
