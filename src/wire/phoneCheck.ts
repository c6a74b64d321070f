import type { Get, Post } from "./method";
import type { FullUser, Tokens } from "./records";

/** The ways to prove a number, in the order in which they are listed and chosen. */
export const METHOD_ORDER = ["incomingCall", "sms"] as const;
export const TIER_ORDER = ["free", "paid"] as const;

export type PhoneMethod = (typeof METHOD_ORDER)[number];
export type PhoneTier = (typeof TIER_ORDER)[number];
export type LimitWindow = "day" | "month" | "pack";

/** A newer server may name methods and tiers that this version does not know. */
export interface PhoneVerificationOption {
  method: string;
  tier: string;
  /** The tries that are left. A count that is missing is not shown. */
  left?: Partial<Record<LimitWindow, number>>;
}

export interface PhoneVerificationOptions {
  options: PhoneVerificationOption[];
  pack?: { paid: boolean } | null;
}

export interface SentCode {
  authHash: string;
  codeType:
    | { type: "sentCodeTypeSms"; length: number }
    | { type: "sentCodeTypeIncomingCall"; callPhone: string };
  /** The attempt stays valid for this many seconds. */
  timeout: number;
}

/** A confirmed number comes with a new session for the same device. */
export interface PhoneConfirmation {
  user: FullUser;
  tokens: Tokens;
}

export type PhoneConfirmStatus =
  | { type: "phoneStatusPending" }
  | { type: "phoneStatusExpired" }
  | ({ type: "phoneStatusConfirmed" } & PhoneConfirmation);

/** Numbers are in E.164. */
export interface PhoneCheckMethods {
  "account.getPhoneVerificationOptions": Post<{ phoneNumber: string }, PhoneVerificationOptions>;
  "account.sendConfirmPhoneCode": Post<{ phoneNumber: string; codeType: string; tier: string }, SentCode>;
  "account.getConfirmPhoneStatus": Get<{ authHash: string }, PhoneConfirmStatus>;
  "account.confirmPhone": Post<{ authHash: string; code: string }, PhoneConfirmation>;
}
