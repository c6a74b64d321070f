import { ApiErrorCode, isApiError } from "../../foundation/errors/apiError";
import type { Stay } from "../../session/account/stay";
import { accountPinApi } from "../../session/pin/accountPinApi";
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

/**
 * Gives the PIN once the server has confirmed it. So whatever fails afterwards is not a wrong PIN, and a wrong one
 * counts once. A remembered PIN that is refused is asked for; a typed one that is refused ends the run.
 */
export async function provedPin(stay: Stay, reason: BackupPinReason, askPin?: AskPin): Promise<string> {
  const { check } = stay.guard(accountPinApi);
  const remembered = rememberedPin(stay.userId);
  try {
    if (remembered) {
      await check(remembered);
      return remembered;
    }
  } catch (error) {
    if (!isApiError(error, ApiErrorCode.AccountPinInvalid)) throw error;
    forgetRememberedPin();
  }

  const typed = await askPin?.(reason);
  if (!typed) throw new BackupPinRequiredError(reason);
  await check(typed);
  rememberPin(stay.userId, typed);
  return typed;
}
