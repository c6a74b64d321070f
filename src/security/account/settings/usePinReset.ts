/*
 * Holds the mailed-code reset of a PIN from request to confirmation. The answer to start is kept
 * in sent, which opens the code sheet and supplies the authHash that submit needs. A confirmed
 * reset hands the new state to onState, while cancel only forgets the answer and makes no call.
 */
import { useState } from "react";
import { extractApiError } from "../../../foundation/errors/apiError";
import { t } from "../../../foundation/i18n/translate";
import { accountPinApi } from "../../../session/pin/accountPinApi";
import { whileBusy } from "../../../uikit/forms/busyFlag";
import type { AccountPinState } from "../../../wire/records";

export const securityErrorText = (error: unknown) => extractApiError(error, t("security.failed"));

/** Starts the reset of a forgotten PIN with a mailed code. The PIN itself goes only after the server's wait. */
export function usePinReset(onState: (state: AccountPinState) => void) {
  const [sent, setSent] = useState<{ authHash: string; length?: number; delivered?: boolean } | null>(null);
  const [busy, setBusy] = useState(false);
  const [error, setError] = useState<string | null>(null);

  /** Resolves to the text of its failure, or to null. */
  async function start(): Promise<string | null> {
    setBusy(true);
    setError(null);
    try {
      setSent((await accountPinApi.requestReset()).data);
      return null;
    } catch (failure) {
      // Returned and not put into error, because the sheet that shows error is not opened by a
      // failed start.
      return securityErrorText(failure);
    } finally {
      setBusy(false);
    }
  }

  async function submit(code: string): Promise<void> {
    if (!sent) return;
    const confirm = async () => {
      const { data } = await accountPinApi.confirmReset(sent.authHash, code);
      // Cleared only after success, so a refused code leaves the sheet open for another try with
      // the same authHash.
      setSent(null);
      onState(data);
    };
    setError(null);
    await whileBusy(setBusy, confirm, (failure) => setError(securityErrorText(failure)));
  }

  function cancel(): void {
    setSent(null);
    setError(null);
  }

  return { sent, busy, error, start, submit, cancel };
}
