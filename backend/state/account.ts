import type { AccountLimits, DeviceRegistration, Privacy } from "../../src/wire/account";
import type { DeviceKeys } from "../../src/wire/e2ee";
import type { TransportEnvelope } from "../../src/wire/hub";
import type { MoodPhoto } from "../../src/wire/moods";
import type { SignInEntry } from "../../src/wire/primarySwitch";
import type { CalmDown, DeviceRole, IsoTime, MoodRef, UserRole } from "../../src/wire/records";
import type { ServiceHistoryPage } from "../../src/wire/service";
import type { Update } from "../../src/wire/updates";
import type { SlowHash } from "../core/secrets";
import type { Expiring } from "../core/time";
import type { Backups } from "./backups";
import type { SwitchRequest } from "./moreDevices";
import type { PhonePack } from "./phoneCheck";

export interface Session {
  id: string;
  role: DeviceRole;
  /** A session began either with a sign-in or with a link. */
  entry?: SignInEntry;
  linkId?: string;
  /** This is the digest of the hardware id with which the session was opened. No answer holds it. */
  fingerprint?: string;
  createdAt: number;
  lastSeenAt: number;
  registration?: DeviceRegistration;
  /** The keys of its entries in `refreshGrants`. */
  grantKeys?: string[];
  /** Once one is bound, a refresh needs a proof signed with it. */
  publicKey?: string;
  acknowledgedPts?: string;
  /** Ended from outside. It is kept so that its device can be told why. */
  revoked?: { reason?: string };
}

export interface PublishedKeys {
  keys: DeviceKeys;
  /** By key id, oldest first. */
  oneTimeKeys: Map<string, string>;
  /** The ids of the latest that were handed out. A device that got no answer uploads the same keys again. */
  claimedKeyIds?: Set<string>;
  /** The group sessions whose keys were encrypted to these keys, and so are lost with them. */
  heldSessions: Set<string>;
}

/** Outlives its sessions: the next sign-in finds the keys and the queue again. */
export interface Device {
  id: string;
  userId: string;
  session?: Session;
  published?: PublishedKeys;
  /** Unacknowledged envelopes by id, in the order of their arrival. */
  queue: Map<string, TransportEnvelope>;
  /** The answers to what it has sent last, oldest first. */
  latestSends?: Map<string, string>;
  switchRequest?: SwitchRequest;
  /** An upload of the phone book that is not confirmed yet, with the hash that its next request must bring. */
  phoneBookImport?: { hash: string; numbers: Set<string> };
  /** Set by a test: the role that this device signs in with. */
  forcedRole?: DeviceRole;
}

export interface PinTries {
  /** Since the last right one. */
  wrongTries: number;
  retryAt?: number;
}

export interface Pin extends PinTries {
  hash: SlowHash;
  resetAt?: number;
  /** The tries of those who have yet to prove that they are the owner. */
  newcomers?: PinTries;
}

export interface LogEntry {
  update: Update;
  /** The id of the one device that does not get it. */
  hiddenFrom?: string;
}

export interface LastingEntry extends LogEntry {
  /** In the middle of its former place, since a device that goes on from there has still missed what stood around it. */
  position: number;
}

export interface UpdateLog {
  /** The position before the oldest entry that is kept. */
  start: number;
  entries: LogEntry[];
  /** Older entries that have outlived the rest. */
  lasting?: LastingEntry[];
}

/** User ids, each with the time since which it stands there. */
export type People = Map<string, number>;

/** All notices since the last clearing, oldest first. */
export type NoticeHistory = ServiceHistoryPage;

export interface Account {
  id: string;
  userName: string;
  displayName: string;
  /** In lower case. */
  email: string | null;
  /** In E.164. Only a confirmed number stands here. */
  phoneNumber?: string;
  /** A number that was not confirmed on the primary phone lets no new phone in before this time. */
  phoneNumberVouchesFrom?: number;
  /** It vouches until then. */
  formerPhoneNumber?: string;
  avatarId: string | null;
  about?: string;
  moodPhotos?: MoodPhoto[];
  /** The one that is shown now. */
  mood?: MoodRef;
  role: UserRole;
  /** Missing when the account was made through an outside identity. */
  password?: SlowHash;
  /** Missing while the first one is in force. */
  passwordReplacedAt?: number;
  /** That of the mailed code with which the password was set. */
  passwordCodeDigest?: string;
  /** The digests of the hardware ids of all phones and tablets that were ever let in. */
  knownHardware?: Set<string>;
  /**
   * The id of the primary phone that another device has signed out, or that left while several waited for its place. It
   * is forgotten once there is a new one.
   */
  oustedPhone?: string;
  /** An intruder got in with the password, or through these providers, and the owner has denied it. */
  isPasswordRevoked?: true;
  disabledProviders?: Set<string>;
  pin?: Pin;
  pinRequired: boolean;
  isDeleted?: true;
  ban?: { reason?: string; blockedUntil?: IsoTime };
  calmDowns: CalmDown[];
  limits: Partial<AccountLimits>;
  phonePack?: PhonePack;
  privacy: Privacy;
  lastOnlineAt?: number;

  backups?: Backups;
  /** An address was given out for this archive, which is not saved as a version yet. */
  unsavedBackupId?: string;

  devices: Map<string, Device>;
  log: UpdateLog;

  contacts: People;
  incomingRequests: People;
  outgoingRequests: People;
  blocked: People;
  /** Former contacts whom this user removed: only they can ask again. */
  removed: Set<string>;
  /** The numbers of the phone book, as it was last uploaded. */
  savedNumbers?: Set<string>;
  notices?: NoticeHistory;

  conversationIds: Set<string>;
  /** By the `randomId` of the request, so that a repeated one makes no second group. */
  createdGroups: Map<string, Expiring & { conversationId: string }>;
}
