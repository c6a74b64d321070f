import type { Empty, Get, Post } from "./method";

export const PHONE_VERIFICATION_PRODUCT = "phoneVerification";
export const STREAK_RESTORE_PRODUCT = "streakRestore";
export const PREMIUM_PURPOSE = "premium";
export const PREMIUM_SKUS = ["premium.1m", "premium.6m", "premium.12m"] as const;

export type Product =
  typeof PHONE_VERIFICATION_PRODUCT | typeof STREAK_RESTORE_PRODUCT | typeof PREMIUM_PURPOSE;
export type PremiumSku = (typeof PREMIUM_SKUS)[number];
/** Premium is sold by its terms, the other products as they are. */
export type Sku = Exclude<Product, typeof PREMIUM_PURPOSE> | PremiumSku;

/** The cabinet sends the user back to the app by this link. */
export const PAYMENT_RETURN_URL = "zuna://payment";

export interface PaymentMethod {
  type: "paymentMethodCabinet" | "paymentMethodGooglePlay" | "paymentMethodAppStore";
}

export const PHONE_PAYMENT_TYPES = [
  "phoneVerificationUnpaid",
  "phoneVerificationPending",
  "phoneVerificationPaid",
  "phoneVerificationUnavailable",
] as const;

export interface PhoneVerificationPaymentState {
  type: (typeof PHONE_PAYMENT_TYPES)[number];
}

export interface PaymentsMethods {
  "payments.getPaymentOptions": Get<{ sku: Sku; billingCountry?: string }, { methods: PaymentMethod[] }>;
  "payments.getPhoneVerificationState": Get<Empty, PhoneVerificationPaymentState>;
  /** The number is that of a phone verification. The address works once. */
  "account.exportCabinetToken": Post<{ purpose: Product; phoneNumber?: string }, { url: string }>;
}
