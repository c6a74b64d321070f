import { ApiErrorCode, isApiError } from "../../foundation/errors/apiError";
import { forgetRememberedPin, rememberedPin } from "../../session/pin/rememberedPin";
import type { BackupPinReason } from "./policy";

/** Resolves to null when the user declines. */
export type AskPin = (reason: BackupPinReason) => Promise<string | null | undefined>;

/** Runs a step that needs the PIN. */
export type WithBackupPin = <Result>(step: (pin: string) => Promise<Result>) => Promise<Result>;

export class BackupPinRequiredError extends Error {
  override readonly name = "BackupPinRequiredError";

  constructor(readonly reason: BackupPinReason) {
    super("BACKUP_PIN_REQUIRED");
  }
}

const isWrongPin = (error: unknown) =>
  isApiError(error, ApiErrorCode.BackupPinInvalid) || isApiError(error, ApiErrorCode.AccountPinInvalid);

/**
 * Gets the PIN now, for a step that may come later. A remembered PIN that the server refuses is asked for once;
 * a typed one that it refuses ends the run.
 */
export async function pinForBackup(
  userId: string,
  reason: BackupPinReason,
  askPin?: AskPin,
): Promise<WithBackupPin> {
  async function ask(): Promise<string> {
    const pin = await askPin?.(reason);
    if (!pin) throw new BackupPinRequiredError(reason);
    return pin;
  }

  const remembered = rememberedPin(userId);
  const pin = remembered ?? (await ask());

  return async function withBackupPin(step) {
    try {
      return await step(pin);
    } catch (error) {
      if (remembered === null || !isWrongPin(error)) throw error;
      forgetRememberedPin();
      return step(await ask());
    }
  };
}
