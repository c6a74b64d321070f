/*
 * Names the server's error codes and types the body of a failed call. The code and the values for
 * its user text lie side by side in one flat object: ApiErrorBody takes in the fields of
 * ApiErrorParams and adds the code itself. The code is typed as a plain string there, so a caller
 * compares it with the constants and still needs a path for a code that matches none of them.
 */
import type { DeviceAddress, IsoTime } from "./records";

/** The codes that the client knows by name. The server may send others; they are shown by their text. */
export const ApiErrorCode = {
  Unauthorized: "UNAUTHORIZED",
  SessionRevoked: "SESSION_REVOKED",
  UpgradeRequired: "UPGRADE_REQUIRED",
  DevicePending: "DEVICE_PENDING",
  DeviceNotFound: "DEVICE_NOT_FOUND",
  SessionKeyInvalid: "SESSION_KEY_INVALID",
  SessionKeyAlreadyBound: "SESSION_KEY_ALREADY_BOUND",
  SessionProofRequired: "SESSION_PROOF_REQUIRED",
  SessionProofInvalid: "SESSION_PROOF_INVALID",
  SessionProofStale: "SESSION_PROOF_STALE",
  DeviceNotPrimary: "DEVICE_NOT_PRIMARY",

  VerificationRequired: "VERIFICATION_REQUIRED",
  UserBlocked: "USER_BLOCKED",
  CalmDownActive: "CALMDOWN_ACTIVE",
  FloodWait: "FLOOD_WAIT",
  InputInvalid: "INPUT_INVALID",
  AccountFrozen: "ACCOUNT_FROZEN",
  AccountCredentialsLocked: "ACCOUNT_CREDENTIALS_LOCKED",
  PremiumRequired: "PREMIUM_REQUIRED",

  AuthCredentialsInvalid: "AUTH_CREDENTIALS_INVALID",
  EmailUnverified: "EMAIL_UNVERIFIED",
  UsernameOccupied: "USERNAME_OCCUPIED",
  EmailOccupied: "EMAIL_OCCUPIED",
  AuthHashInvalid: "AUTH_HASH_INVALID",
  LegalConsentRequired: "LEGAL_CONSENT_REQUIRED",
  PasswordRecoveryLimitExceeded: "PASSWORD_RECOVERY_LIMIT_EXCEEDED",
  RecoveryRequired: "RECOVERY_REQUIRED",
  PasswordRevoked: "PASSWORD_REVOKED",
  AccountIpBlocked: "ACCOUNT_IP_BLOCKED",
  IpBlocked: "IP_BLOCKED",
  PasswordTooShort: "PASSWORD_TOO_SHORT",
  PasswordTooLong: "PASSWORD_TOO_LONG",
  ExternalLoginDisabled: "EXTERNAL_LOGIN_DISABLED",
  ExternalLoginRegionBlocked: "EXTERNAL_LOGIN_REGION_BLOCKED",
  RegistrationClosed: "REGISTRATION_CLOSED",
  ExternalLoginDisabledGlobally: "EXTERNAL_LOGIN_DISABLED_GLOBALLY",
  ExternalAccountLinked: "EXTERNAL_ACCOUNT_LINKED",
  ExternalEmailUnavailable: "EXTERNAL_EMAIL_UNAVAILABLE",
  EmailCodeLimitExceeded: "EMAIL_CODE_LIMIT_EXCEEDED",

  CodeInvalid: "CODE_INVALID",
  CodeExpired: "CODE_EXPIRED",
  CodeAttemptsExceeded: "CODE_ATTEMPTS_EXCEEDED",

  PhoneOccupied: "PHONE_OCCUPIED",
  PhoneAlreadyLinked: "PHONE_ALREADY_LINKED",
  PhoneVerificationDisabled: "PHONE_VERIFICATION_DISABLED",
  PaymentRequired: "PAYMENT_REQUIRED",
  PhoneMethodUnavailable: "PHONE_METHOD_UNAVAILABLE",
  PhoneCodeLimitExceeded: "PHONE_CODE_LIMIT_EXCEEDED",
  PhoneNotVerified: "PHONE_NOT_VERIFIED",
  PaymentMethodUnavailable: "PAYMENT_METHOD_UNAVAILABLE",

  ContactsLimitReached: "CONTACTS_LIMIT_REACHED",
  ContactNotFound: "CONTACT_NOT_FOUND",
  ContactAlreadyExists: "CONTACT_ALREADY_EXISTS",
  ContactRequestPending: "CONTACT_REQUEST_PENDING",
  UserNotFound: "USER_NOT_FOUND",
  UserPrivacyRestricted: "USER_PRIVACY_RESTRICTED",

  PrimarySwitchLimitExceeded: "PRIMARY_SWITCH_LIMIT_EXCEEDED",
  PrimarySwitchContested: "PRIMARY_SWITCH_CONTESTED",
  PrimarySwitchNotFound: "PRIMARY_SWITCH_NOT_FOUND",

  E2eeDeviceMismatch: "E2EE_DEVICE_MISMATCH",
  E2eeNotEnabled: "E2EE_NOT_ENABLED",
  E2eePeerNotEnabled: "E2EE_PEER_NOT_ENABLED",
  E2eeNotPrimary: "E2EE_NOT_PRIMARY",
  E2eeDeviceListStale: "E2EE_DEVICE_LIST_STALE",
  E2eeDeviceLimit: "E2EE_DEVICE_LIMIT",

  ChatNotFound: "CHAT_NOT_FOUND",
  ChatNotParticipant: "CHAT_NOT_PARTICIPANT",
  ChatClosed: "CHAT_CLOSED",
  ChatPayloadTooLarge: "CHAT_PAYLOAD_TOO_LARGE",
  ChatEnvelopeKindInvalid: "CHAT_ENVELOPE_KIND_INVALID",
  ChatNotAdmin: "CHAT_NOT_ADMIN",
  ChatNotGroup: "CHAT_NOT_GROUP",
  ChatParticipantLimit: "CHAT_PARTICIPANT_LIMIT",
  ChatLastAdmin: "CHAT_LAST_ADMIN",
  ChatInviteInvalid: "CHAT_INVITE_INVALID",

  ChatMediaTooLarge: "CHAT_MEDIA_TOO_LARGE",
  ChatMediaNotFound: "CHAT_MEDIA_NOT_FOUND",
  ChatMediaDeleted: "CHAT_MEDIA_DELETED",
  ChatMediaQuotaExceeded: "CHAT_MEDIA_QUOTA_EXCEEDED",
  StorageUnconfigured: "STORAGE_UNCONFIGURED",

  StreakNotRestorable: "STREAK_NOT_RESTORABLE",
  ReportLimitExceeded: "REPORT_LIMIT_EXCEEDED",
  StreaksDisabled: "STREAKS_DISABLED",
  StreakRestoreUnavailable: "STREAK_RESTORE_UNAVAILABLE",

  BackupTooLarge: "BACKUP_TOO_LARGE",
  BackupNotFound: "BACKUP_NOT_FOUND",
  BackupPinInvalid: "BACKUP_PIN_INVALID",
  BackupPinLocked: "BACKUP_PIN_LOCKED",
  BackupPinNotSet: "BACKUP_PIN_NOT_SET",
  BackupPrimaryOnly: "BACKUP_PRIMARY_ONLY",
  AccountPinInvalid: "ACCOUNT_PIN_INVALID",
  AccountPinRetryLater: "ACCOUNT_PIN_RETRY_LATER",
  AccountPinRequired: "ACCOUNT_PIN_REQUIRED",
  AccountPinNotSet: "ACCOUNT_PIN_NOT_SET",

  LinkTokenInvalid: "LINK_TOKEN_INVALID",
  LinkKindNotAllowed: "LINK_KIND_NOT_ALLOWED",
  LinkedDevicesLimit: "LINKED_DEVICES_LIMIT",

  CallAlreadyAccepted: "CALL_ALREADY_ACCEPTED",
  CallAlreadyDiscarded: "CALL_ALREADY_DISCARDED",
  GroupCallNotJoined: "GROUP_CALL_NOT_JOINED",
  GroupCallDeviceReplaced: "GROUP_CALL_DEVICE_REPLACED",
  GroupCallEnded: "GROUP_CALL_ENDED",
  GroupCallNotFound: "GROUP_CALL_NOT_FOUND",
  GroupCallNotModerator: "GROUP_CALL_NOT_MODERATOR",
  GroupCallVideoUnsupported: "GROUP_CALL_VIDEO_UNSUPPORTED",
  GroupCallRingLimit: "GROUP_CALL_RING_LIMIT",

  LiveLocationPeriodInvalid: "LIVE_LOCATION_PERIOD_INVALID",
  LiveLocationNotOwner: "LIVE_LOCATION_NOT_OWNER",
  LiveLocationExpired: "LIVE_LOCATION_EXPIRED",
  LiveLocationChatsLimit: "LIVE_LOCATION_CHATS_LIMIT",
} as const;

/**
 * The union of the object's values, not of its keys: CalmDownActive contributes "CALMDOWN_ACTIVE".
 * It grows by itself with each new entry, but only because of `as const`; without that, the values
 * would widen and this would be just string. It may share the constant's name because types and
 * values have separate namespaces, so one import brings both.
 */
export type ApiErrorCode = (typeof ApiErrorCode)[keyof typeof ApiErrorCode];

/**
 * The same two literals are written out again in CalmDown of records.ts, so a new kind has to be
 * added in both places.
 */
export type CalmDownKind = "chatCreate" | "messageSend";

/** What an error's user text may name in its placeholders. */
export interface ApiErrorParams {
  /** Seconds. */
  retryAfter?: number;
  /**
   * Nothing in the type ties this to calmDownUntil, so a text that names both has to cope with
   * either one missing.
   */
  calmDownKind?: CalmDownKind;
  /**
   * A point in time as text, unlike retryAfter, which is a length of time. It has to be parsed
   * before it is compared with serverTime, which is a number.
   */
  calmDownUntil?: IsoTime;
  reason?: string;
  blockedUntil?: IsoTime;
  /** Milliseconds since the epoch. */
  serverTime?: number;
  storeUrl?: string;
  /**
   * A number, so builds compare by size: 90 is below 100, while as text "90" would sort after
   * "100".
   */
  minBuild?: number;
  /**
   * Zero is a value of its own and differs from a missing field, so test for undefined; a
   * truthiness check would drop the zero.
   */
  attemptsLeft?: number;
  limit?: number;
  /**
   * Whole or not, this counts hours, while retryAfter counts seconds: a wait of 2 here equals 7200
   * there.
   */
  hours?: number;
  /**
   * These are the literals of LimitWindow in phoneCheck.ts, spelled out a second time; keep the
   * two in step.
   */
  window?: "day" | "month" | "pack";
  userIds?: string[];
  /**
   * The user id goes with each device id here, in the shape that "e2ee.claimKeys" accepts, so the
   * list can be passed on without conversion.
   */
  devices?: DeviceAddress[];
}

/**
 * The parameters are inherited rather than nested, so they are read from the top level, as in
 * {"error": "FLOOD_WAIT", "retryAfter": 30}. Interfaces vanish at run time: parsed JSON given this
 * type has not been checked against it.
 */
export interface ApiErrorBody extends ApiErrorParams {
  error: string;
  message?: string;
}
