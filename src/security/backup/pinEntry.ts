import { ApiErrorCode, isApiError } from "../../foundation/errors/apiError";
import type { Stay } from "../../session/account/stay";
import { accountPinApi } from "../../session/pin/accountPinApi";
import { useAccountPinStore } from "../../session/pin/accountPinStore";
import { pinPauseFromError } from "../../session/pin/pinRules";
import { forgetRememberedPin, rememberedPin, rememberPin } from "../../session/pin/rememberedPin";
import type { BackupPinReason } from "./policy";

/** Resolves to null when the user declines. */
export type AskPin = (reason: BackupPinReason) => Promise<string | null | undefined>;

export class BackupPinRequiredError extends Error {
  override readonly name = "BackupPinRequiredError";

  constructor(readonly reason: BackupPinReason) {
    super("BACKUP_PIN_REQUIRED");
  }
}

/** Fails when it is wrong. One that is right need not be typed again for what comes next. */
export async function confirmPin(stay: Stay, pin: string): Promise<void> {
  try {
    await stay.guard(accountPinApi).check(pin);
  } catch (error) {
    if (!stay.isOver) useAccountPinStore.getState().pause(pinPauseFromError(error));
    throw error;
  }
  rememberPin(stay.userId, pin);
}

/**
 * Gives the PIN once the server has confirmed it. So whatever fails afterwards is not a wrong PIN, and a wrong one
 * counts once. A remembered PIN that is refused is asked for; a typed one that is refused ends the run.
 */
export async function provedPin(stay: Stay, reason: BackupPinReason, askPin?: AskPin): Promise<string> {
  const remembered = rememberedPin(stay.userId);
  try {
    if (remembered) {
      await confirmPin(stay, remembered);
      return remembered;
    }
  } catch (error) {
    if (!isApiError(error, ApiErrorCode.AccountPinInvalid)) throw error;
    forgetRememberedPin();
  }

  const typed = await askPin?.(reason);
  if (!typed) throw new BackupPinRequiredError(reason);
  await confirmPin(stay, typed);
  return typed;
}
