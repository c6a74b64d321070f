/*
 * Makes the small decisions of the phone flow without touching its state: whether two numbers
 * match, whether an option must be paid for first, and which step follows a refused send.
 */
import { ApiErrorCode } from "../../../foundation/errors/apiError";
import type { PhoneVerificationOptions } from "../../../wire/phoneCheck";
import { digitsOf } from "../formatPhone";
import { tierOf } from "../methods";

/**
 * Only digits are compared, so "+7 916" equals "7916". Without a current number nothing matches.
 */
export const isCurrentPhone = (candidate: string, current: string | null | undefined): boolean =>
  current ? digitsOf(candidate) === digitsOf(current) : false;

/** Without a pack in the options it is the server that decides. */
export const needsPayment = (key: string, options: PhoneVerificationOptions | null): boolean =>
  tierOf(key) === "paid" && options?.pack?.paid === false;

export type SendErrorOutcome =
  | { kind: "payment" | "flood" | "limited" | "occupied" | "alreadyLinked" }
  | { kind: "choose"; notice: "methodUnavailable" | "sendFailed"; reloadOptions: boolean };

export function sendErrorOutcome(code: string | undefined): SendErrorOutcome {
  switch (code) {
    case ApiErrorCode.PaymentRequired:
      return { kind: "payment" };
    case ApiErrorCode.FloodWait:
      return { kind: "flood" };
    case ApiErrorCode.PhoneCodeLimitExceeded:
      return { kind: "limited" };
    case ApiErrorCode.PhoneOccupied:
      return { kind: "occupied" };
    case ApiErrorCode.PhoneAlreadyLinked:
      return { kind: "alreadyLinked" };
    // These refusals mean that the offered options no longer hold, so they are loaded anew.
    case ApiErrorCode.PhoneVerificationDisabled:
    case ApiErrorCode.PhoneMethodUnavailable:
    case ApiErrorCode.PaymentMethodUnavailable:
      return { kind: "choose", notice: "methodUnavailable", reloadOptions: true };
    // An error without a code, such as a lost connection, also ends here and keeps the loaded
    // options.
    default:
      return { kind: "choose", notice: "sendFailed", reloadOptions: false };
  }
}
