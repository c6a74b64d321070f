import { ApiErrorCode, errorCodeOf } from "../foundation/errors/errorBody";

/** The conversation is gone, or the user is no longer in it. */
export function isNotParticipantError(error: unknown): boolean {
  const code = errorCodeOf(error);
  return code === ApiErrorCode.ChatNotParticipant || code === ApiErrorCode.ChatNotFound;
}

/** To leaving and deleting, this refusal means that their work is done. */
export function unlessAlreadyOut(error: unknown): void {
  if (!isNotParticipantError(error)) throw error;
}
