import { isValidPin } from "../../../session/pin/pinRules";
import { EMAIL_CODE_LENGTH } from "../../../wire/constants";
import type { AccountPinState } from "../../../wire/records";

export const DEFAULT_EMAIL_CODE_LENGTH = EMAIL_CODE_LENGTH;

export type ProofKind = "pin" | "emailCode";

/** Whoever has asked for a reset of the PIN has forgotten it, and proves by e-mail. */
export function passwordProofKind(pinState: AccountPinState | null): ProofKind {
  return pinState?.type === "accountPinSet" ? "pin" : "emailCode";
}

export function canLeaveProofStep(
  kind: ProofKind,
  pin: string,
  code: string,
  codeLength: number | null,
): boolean {
  return kind === "pin" ? isValidPin(pin) : code.length === codeLength;
}
