import type { Empty, Get } from "./method";

export interface PhoneVerificationState {
  type:
    | "phoneVerificationUnpaid"
    | "phoneVerificationPending"
    | "phoneVerificationPaid"
    | "phoneVerificationUnavailable";
}

export interface PaymentsMethods {
  "payments.getPhoneVerificationState": Get<Empty, PhoneVerificationState>;
}

export const STREAK_RESTORE_PRODUCT = "streakRestore";
export const PREMIUM_PURPOSE = "premium";
