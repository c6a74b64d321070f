import type { CodeAnswer } from "./auth";
import type { Empty, Get, Post, WithPts } from "./method";
import type { AccountPinState, AvatarSlots, DeviceRole, FullUser, IsoTime } from "./records";

export interface DeviceRegistration {
  deviceId: string;
  push: { type: "pushFcm" | "pushHms"; token: string } | null;
  voipPushToken: null;
  platform: "Ios" | "Android";
  deviceName: string;
  appVersion: string;
  pushDiagnostics: string | null;
}

export interface DeviceAuthorization {
  deviceId: string;
  deviceName: string;
  platform: string;
  /** The push provider. */
  provider: "Fcm" | "Hms" | "";
  appVersion: string;
  lastSeenAt: IsoTime;
  hasPushToken: boolean;
  role: DeviceRole;
  /** Only linked devices have one. */
  kind?: "tablet" | "desktop" | "web";
  isCurrent: boolean;
}

export interface Premium {
  type: "premiumActive" | "premiumInactive";
  validUntil?: IsoTime;
  source?: "payment" | "admin" | "googlePlay" | "appStore";
}

export interface AccountLimits {
  chatMediaMaxBytes: number;
  videoMaxHeight: number;
  videoBitrateKbps: number;
  videoAllowOriginal: boolean;
  forwardMaxChats: number;
  chatDeleteForBoth: boolean;
  groupCallRingMax: number;
  streakRestores: { paidEnabled: boolean; freeLeft: number; credits: number };
  premium: Premium;
}

export interface Privacy {
  lastSeen: "contacts" | "nobody";
}

/** The backups' keys, wrapped anew in the same step in which the PIN changes. */
export interface BackupRewrap {
  versions: { backupId: string; wrappedByCloud: string }[];
  wrappedRecoveryKey: string;
}

export interface SwitchDevice {
  platform: string;
  deviceName?: string;
}

/** A new phone waits to become the primary one. Each of the two phones gets its own view. */
export interface PrimarySwitchPending {
  type: "primarySwitchPending";
  switchId: string;
  isNewDevice: boolean;
  transferKey: string | null;
  newDevice: SwitchDevice | null;
  oldDevice: SwitchDevice | null;
  createdAt: IsoTime;
  autoCompleteAt: IsoTime;
  /** Two new phones ask at once. */
  contested: boolean;
  phoneMethods: ("incomingCall" | "sms")[];
  pinAvailable: boolean;
  /** The old phone is sending its chats. Until they have arrived, or it has fallen silent, nothing else confirms. */
  isHandedOver?: boolean;
}

export type PrimarySwitchState = { type: "primarySwitchNone" } | PrimarySwitchPending;

export interface AccountMethods {
  "account.checkUsername": Get<{ userName: string }, { available: boolean }>;
  "account.enableExternalLogin": Post<{ provider: string }, Empty>;
  "account.getLimits": Get<Empty, AccountLimits>;
  "account.getPrivacy": Get<Empty, Privacy>;
  "account.setPrivacy": Post<Privacy, Privacy>;
  "account.getResourceToken": Get<{ scope: "tiles" }, { token: string; expiresAt: IsoTime }>;

  "account.registerDevice": Post<DeviceRegistration, WithPts>;
  "account.bindSessionKey": Post<{ publicKey: string }, Empty>;
  "account.getAuthorizations": Get<Empty, DeviceAuthorization[]>;
  "account.resetAuthorization": Post<{ deviceId: string }, WithPts>;
  "account.sendTestPush": Post<Empty, { sendAt: IsoTime }>;

  "account.getPin": Get<Empty, AccountPinState>;
  "account.checkPin": Post<{ pin: string }, Empty>;
  "account.setPin": Post<
    { pin: string; currentPin?: string; backup?: BackupRewrap & { proof: string; secret: string } },
    AccountPinState
  >;
  "account.deletePin": Post<{ currentPin?: string; password?: string; backup?: BackupRewrap }, Empty>;
  "account.requestPinReset": Post<Empty, { authHash: string; length: number; delivered: boolean }>;
  "account.confirmPinReset": Post<CodeAnswer, AccountPinState>;
  "account.cancelPinReset": Post<Empty, Empty>;

  /** The absolute base address of each provider, by its code. */
  "account.getAvatarProviders": Get<Empty, { providers: Record<string, string> }>;
  "account.uploadProfilePhoto": Post<{ sizeFull: number; sizeSmall: number }, AvatarSlots>;
  "account.updateProfilePhoto": Post<{ avatarId: string }, WithPts & { user: FullUser }>;
  "account.deleteProfilePhoto": Post<Empty, WithPts & { user: FullUser }>;
}
