import type { Authorization } from "./auth";
import type { Empty, Get, Post } from "./method";
import type { IsoTime } from "./records";
import type { ReadyTransfer, TransferEnvelope } from "./transfer";

/** It has no I, L, O or U, which are easily misread. */
export const LINK_CODE_ALPHABET = "0123456789ABCDEFGHJKMNPQRSTVWXYZ";
export const LINK_CODE_LENGTH = 8;
export const ADMIN_CODE_PREFIX = "ADM";
export const ADMIN_QR_PREFIX = "zuna://admin?";

/** Writes eight symbols as "XXXX-XXXX". */
export const groupCode = (symbols: string): string => `${symbols.slice(0, 4)}-${symbols.slice(4)}`;

/** A request is found by the token in its QR code, or by the code that is shown under it. */
export type TokenOrCode = { token: string } | { code: string };

export interface LinkApplication {
  deviceId: string;
  kind: "tablet";
  platform: "ios" | "android";
  deviceName: string;
  appVersion: string;
  publicKey: string;
}

export interface LinkToken {
  token: string;
  /** Only its holder can collect the session. It is in neither the QR code nor the code. */
  secret: string;
  code: string;
  expiresAt: IsoTime;
}

export interface LinkRequest {
  linkId: string;
  publicKey: string;
  device: { kind: string; deviceName: string };
}

export interface LinkState {
  status: "waiting" | "linked" | "expired";
  keysReady: boolean;
}

export type LinkTransfer =
  | { type: "account.linkTransferNone" }
  | { type: "account.linkTransferWaiting" }
  | ({ type: "account.linkTransfer" } & ReadyTransfer);

export interface AdminLoginRequest {
  requestId: string;
  userAgent?: string;
  ip?: string;
}

export interface LinkingMethods {
  "auth.exportLinkToken": Post<LinkApplication, LinkToken>;
  "auth.importLinkToken": Post<
    { token: string; secret: string },
    { type: "auth.linkTokenWaiting" } | { type: "auth.linkTokenExpired" } | Authorization
  >;
  "account.getLinkRequest": Post<TokenOrCode, LinkRequest>;
  "account.acceptLinkToken": Post<{ linkId: string }, { linkId: string }>;
  "account.getLinkState": Get<{ linkId: string }, LinkState>;
  "account.getLinkTransferUploadUrl": Post<{ linkId: string; size: number }, { uploadUrl: string }>;
  /** Null says that no history will come. */
  "account.setLinkTransfer": Post<{ linkId: string; transfer: TransferEnvelope | null }, Empty>;
  "account.getLinkTransfer": Get<Empty, LinkTransfer>;

  "account.getAdminLoginRequest": Post<TokenOrCode, AdminLoginRequest>;
  "account.acceptAdminLogin": Post<{ requestId: string }, Empty>;
}
