import { useEffect, useState } from "react";
import { alertError } from "../../../foundation/errors/alertFailure";
import { ApiErrorCode, extractApiError, getErrorCode } from "../../../foundation/errors/apiError";
import { t } from "../../../foundation/i18n/translate";
import { useAccountPinStore } from "../../../session/pin/accountPinStore";
import { pinPauseFromError } from "../../../session/pin/pinRules";
import { pinErrorText } from "../../../session/pin/pinTexts";
import { whileBusy } from "../../../uikit/forms/busyFlag";
import { useCountdown } from "../../../uikit/timers/useCountdown";
import { usePinPause } from "../../../uikit/timers/usePinPause";
import type { AccountProof } from "../../../wire/accountProof";
import type { EmailCodeSent } from "../../../wire/auth";
import { canLeaveProofStep, passwordProofKind } from "./proofRules";

export type AccountProofEntry = ReturnType<typeof useAccountProof>;

/**
 * Takes the proof that a change of password or a deletion needs: the PIN where one is set, and else a mailed code.
 * The server may insist on the PIN at any point.
 */
export function useAccountProof(sendCode: () => Promise<{ data: EmailCodeSent }>) {
  const { state, retryAt, load, pause } = useAccountPinStore();
  const [isLoaded, setLoaded] = useState(state !== null);
  const [isPinForced, setPinForced] = useState(false);
  const [pin, setPin] = useState({ digits: "", isRefused: false, refusals: 0 });
  const [code, setCode] = useState("");
  const [sent, setSent] = useState<EmailCodeSent | null>(null);
  const [isRequesting, setRequesting] = useState(false);
  const resend = useCountdown(0);
  const pinPause = usePinPause(retryAt);

  useEffect(() => void load().then(() => setLoaded(true)), [load]);

  const kind = isPinForced ? "pin" : passwordProofKind(state);
  const pauseSeconds = kind === "pin" ? pinPause : 0;

  function holdCode(answer: EmailCodeSent | null): void {
    setSent(answer);
    setCode("");
  }

  function leaveForcedPin(): void {
    if (!isPinForced) return;
    setPinForced(false);
    setPin((typed) => ({ ...typed, digits: "" }));
    void load();
  }

  /** Tells whether the failure was about the proof. */
  function handleProofError(error: unknown): boolean {
    switch (getErrorCode(error)) {
      case ApiErrorCode.AccountPinRequired:
        setPinForced(true);
        holdCode(null);
        void load();
        return true;
      case ApiErrorCode.AccountPinInvalid:
      case ApiErrorCode.AccountPinRetryLater:
        pause(pinPauseFromError(error));
        setPin(({ refusals }) => ({ digits: "", isRefused: true, refusals: refusals + 1 }));
        return true;
      case ApiErrorCode.CodeInvalid:
      case ApiErrorCode.CodeAttemptsExceeded:
      case ApiErrorCode.CodeExpired:
        leaveForcedPin();
        setCode("");
        return true;
      case ApiErrorCode.AuthHashInvalid:
        leaveForcedPin();
        holdCode(null);
        return true;
      case ApiErrorCode.InputInvalid:
        // A PIN was sent for an account that no longer has one.
        leaveForcedPin();
        void load();
        return false;
      default:
        return false;
    }
  }

  /** Tells the user of a failed call, and the caller whether the proof has to be given anew. */
  function fail(error: unknown): boolean {
    const isProofError = handleProofError(error);
    alertError(pinErrorText(error) ?? extractApiError(error, t("security.failed")));
    return isProofError;
  }

  async function requestCode(): Promise<void> {
    const { data } = await sendCode();
    holdCode(data);
    resend.restart(data.timeout ?? 0);
  }

  return {
    isLoaded,
    kind,
    pauseSeconds,
    isComplete: canLeaveProofStep(kind, pin.digits, code, sent?.length ?? null) && pauseSeconds === 0,
    /** The argument is what has just been typed, when the state does not hold it yet. */
    proofOf: (typed?: string): AccountProof =>
      kind === "pin" ? { pin: typed ?? pin.digits } : { authHash: sent?.authHash, code: typed ?? code },
    fail,

    pin,
    typePin: (digits: string) => setPin({ ...pin, digits, isRefused: pin.isRefused && digits === "" }),

    code,
    typeCode: setCode,
    sent,
    isRequesting,
    resendSeconds: resend.seconds,
    requestCode: () => whileBusy(setRequesting, requestCode, fail),
  };
}
