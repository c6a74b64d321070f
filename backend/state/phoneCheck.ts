import type { PhoneMethod } from "../../src/wire/phoneCheck";
import type { Expiring } from "../core/time";

export type PhonePurpose = "confirmPhone" | "primarySwitch";

/** Who is to prove which number, and what for. Only the device that asked may answer. */
export interface PhoneSubject {
  purpose: PhonePurpose;
  userId: string;
  deviceId: string;
  phoneNumber: string;
}

/** It expires long after `validUntil`, so that a late answer is told so. */
export interface PhoneChallenge extends PhoneSubject, Expiring {
  validUntil: number;
  sms?: { codeDigest: string; attemptsLeft: number };
  call?: { hasArrived: boolean };
}

/** The tries that a payment has bought and that are still left. */
export type PhonePack = Record<PhoneMethod, number>;
