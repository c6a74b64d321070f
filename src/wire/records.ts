/** UTC in ISO-8601, with milliseconds and "Z". */
export type IsoTime = string;

export type DeviceRole = "primary" | "linked" | "pending";

export type InputUser = { type: "inputUser"; userId: string } | { type: "inputUserSelf" };

export interface DeviceAddress {
  userId: string;
  deviceId: string;
}

export interface MoodRef {
  id: string;
  hasVideo: boolean;
  kind: string | null;
  until: IsoTime;
}

/** What everybody may know of a user. */
export interface UserCard {
  type: "user";
  id: string;
  displayName: string;
  userName: string;
  avatarId: string | null;
  about?: string;
  isContact: boolean;
  isDeleted: boolean;
  mood: MoodRef | null;
}

export type UserRole = "User" | "Review" | "Admin" | "SuperAdmin";

export interface CalmDown {
  kind: "chatCreate" | "messageSend";
  until: IsoTime;
}

export interface FullUser {
  user: UserCard;
  email: string | null;
  /** E.164. */
  phoneNumber: string | null;
  isEmailVerified: boolean;
  role: UserRole;
  calmDowns: CalmDown[] | null;
  pinRequired: boolean;
  about?: string;
}

export interface Tokens {
  accessToken: string;
  refreshToken: string;
}

export type AccountPinState =
  | { type: "accountPinNone" }
  | { type: "accountPinSet"; retryAt?: IsoTime }
  | { type: "accountPinResetPending"; resetAt: IsoTime };

/** Where the two sizes of a new picture go. */
export interface AvatarSlots {
  uploadUrl: string;
  uploadUrlSmall: string;
  /** The provider's code, "_", and the picture's code. */
  avatarId: string;
  maxBytes: number;
}
