/*
 * Sends the PIN together with the new password, or asks for a reset of the PIN, and turns each
 * failure into the next move. A wrong PIN is shown in place, a refused password leads back to its
 * screen, a dead code leads to a new one, and a PIN that no longer exists is left out of a second
 * attempt. The draft store is shared with the other steps, so it has to be changed before
 * navigating, as leaving this screen triggers a listener that reads it.
 */
import { useEffect, useState } from "react";
import { extractApiError } from "../../../foundation/errors/apiError";
import { t } from "../../../foundation/i18n/translate";
import { useAuthNavigation } from "../../../routes/routes";
import { pinPauseFromError } from "../../../session/pin/pinRules";
import { pinErrorText, pinResetScheduledLine } from "../../../session/pin/pinTexts";
import { authApi } from "../../../session/signIn/authApi";
import { type RecoveryDraft, useRecoveryDraftStore } from "../../../session/signIn/recoveryDraft";
import { recoveryPinOutcome } from "../../../session/signIn/recoveryRules";
import { useBusyFlag, whileBusy } from "../../../uikit/forms/busyFlag";
import { alertRecoveryFailure, alertThen, leaveRecovery } from "./recoveryAlerts";
import { useRecoverySubmit } from "./useRecoverySubmit";

export interface PinStepProps {
  draft: RecoveryDraft;
  code: string;
  newPassword: string;
}

/** The two requests of the PIN step, and where each answer to them leads. */
export function useRecoveryPin({ draft, code, newPassword }: PinStepProps) {
  const navigation = useAuthNavigation();
  const { codeExpired, pinPaused, pinStateChanged } = useRecoveryDraftStore();
  const { loading: sending, submit } = useRecoverySubmit();
  const { loading: resetting, setLoading: setResetting } = useBusyFlag();
  const [pin, setPin] = useState("");
  const [errorText, setErrorText] = useState<string | null>(null);
  const [shakeKey, setShakeKey] = useState(0);
  // The effect returns what addListener gives back, so that React calls it on cleanup. The
  // listener reads the store when it fires, and so sees the latest draft and not the one of this
  // render.
  useEffect(() => navigation.addListener("beforeRemove", forgetPassword), [navigation]);

  function typePin(digits: string): void {
    setPin(digits);
    setErrorText(null);
  }

  function rejectPin(error: unknown): void {
    setPin("");
    setErrorText(pinErrorText(error));
    // The key grows with each refusal, so two wrong PINs in a row differ even when their error
    // text is the same.
    setShakeKey((key) => key + 1);
    pinPaused(pinPauseFromError(error));
  }

  /** For the failures that both requests can meet. */
  function report(error: unknown, fallback: string): void {
    const outcome = recoveryPinOutcome(error);
    if (outcome === "newCode") {
      alertThen(t("common.error"), extractApiError(error, t("auth.recovery.codeDead")), () => {
        // The code must be dropped before the pop: the pop removes this screen, and forgetPassword
        // keeps the password only when the draft has no code.
        codeExpired();
        navigation.popTo("RecoveryCode");
      });
    } else if (outcome === "pinGone") {
      alertThen(t("auth.recovery.pinGoneTitle"), t("auth.recovery.pinGoneText"), () => {
        pinStateChanged({ type: "accountPinNone" });
        // The repeated request takes the password and code from this step's props, and an
        // undefined PIN leaves it without one.
        return send(undefined);
      });
    } else {
      alertRecoveryFailure(error, fallback, "password", navigation);
    }
  }

  async function send(typed: string | undefined): Promise<void> {
    const error = await submit(draft, newPassword, typed);
    if (!error) return;
    const outcome = recoveryPinOutcome(error);
    if (outcome === "pin") return rejectPin(error);
    // The pop comes first, so the alert that report shows next appears over the password field it
    // is about.
    if (outcome === "password") navigation.popTo("RecoveryPassword");
    report(error, t("auth.signInErrorTitle"));
  }

  async function scheduleReset(): Promise<void> {
    const { data } = await authApi.requestRecoveryPinReset(draft.authHash, code);
    const title = data.type === "accountPinResetPending" ? pinResetScheduledLine(data.resetAt) : "";
    alertThen(title, t("auth.recovery.pinResetRestart"), () => leaveRecovery(navigation));
  }

  async function requestReset(): Promise<void> {
    if (!resetting) await whileBusy(setResetting, scheduleReset, (error) => report(error, t("common.error")));
  }

  return { pin, typePin, errorText, shakeKey, sending, resetting, send, requestReset };
}

/**
 * The password is kept when the user leaves only to get a new code, since they come straight back to this
 * step.
 */
function forgetPassword(): void {
  const { draft, passwordForgotten } = useRecoveryDraftStore.getState();
  // There is nothing to forget after a successful or abandoned recovery, whose draft is already
  // cleared, nor after an expired code, when the password has to survive.
  if (draft?.code) passwordForgotten();
}
