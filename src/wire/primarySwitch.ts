import type { PrimarySwitchState } from "./account";
import type { CodeAnswer } from "./auth";
import type { Empty, Get, Post } from "./method";
import type { PhoneMethod, SentCode } from "./phoneCheck";
import type { ReadyTransfer, TransferEnvelope } from "./transfer";

/** How a phone got into the account. */
export type SignInEntry =
  { type: "entryPassword" | "entryRecovery" | "entryPhone" } | { type: "entryExternal"; provider: string };

export interface PrimarySwitchDenial {
  type: "primarySwitchDenied";
  entry: SignInEntry;
  /** Signing in from this address is closed for a day. */
  ipBlock?: { ip: string };
}

export interface SwitchConfirmation {
  type: "primarySwitchCompleted" | "phoneStatusPending" | "phoneStatusExpired";
}

export interface PrimarySwitchMethods {
  "account.getPrimarySwitch": Get<Empty, PrimarySwitchState>;
  /** "primarySwitchNone" says that this phone needs no confirmation. */
  "account.requestPrimarySwitch": Post<Empty, PrimarySwitchState>;
  "account.setPrimarySwitchKey": Post<{ switchId: string; publicKey: string }, PrimarySwitchState>;
  "account.getTransferUploadUrl": Post<{ switchId: string; size: number }, { uploadUrl: string }>;
  /** The old phone has stopped sending its history, so other confirmations count again. */
  "account.cancelTransfer": Post<{ switchId: string }, Empty>;
  "account.approvePrimarySwitch": Post<{ switchId: string; transfer: TransferEnvelope | null }, Empty>;
  /** The new phone withdraws its request with it, and the old one denies it. */
  "account.cancelPrimarySwitch": Post<{ switchId: string }, PrimarySwitchState | PrimarySwitchDenial>;
  /** Answers 404 when the switch brought no history. */
  "account.getTransferDownloadUrl": Get<{ switchId: string }, ReadyTransfer>;
  "account.sendPrimarySwitchCode": Post<{ codeType: PhoneMethod }, SentCode>;
  "account.getPrimarySwitchCodeStatus": Get<{ authHash: string }, SwitchConfirmation>;
  "account.confirmPrimarySwitchCode": Post<CodeAnswer, SwitchConfirmation>;
  "account.confirmPrimarySwitchPin": Post<{ switchId: string; pin: string }, SwitchConfirmation>;
}
