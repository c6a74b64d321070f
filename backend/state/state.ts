import { generateKeyPairSync } from "node:crypto";
import type { Product } from "../../src/wire/payments";
import type { DeviceAddress } from "../../src/wire/records";
import { randomToken } from "../core/secrets";
import type { Expiring } from "../core/time";
import type { Account } from "./account";
import type { Conversation } from "./conversation";
import type { DirectCall } from "./directCall";
import type { ChatMedia, DownloadTicket, MediaUpload, StoredBlob, UploadTicket } from "./files";
import type { GroupCall } from "./groupCall";
import type { LiveSession } from "./liveSession";
import type { ConsoleLogin, EndedSwitch, Link } from "./moreDevices";
import type { PhoneChallenge } from "./phoneCheck";
import type { Report } from "./report";

export interface RefreshGrant extends DeviceAddress, Expiring {
  sessionId: string;
  /** The key of the session that it was issued to, when a newer sign-in has replaced that one. */
  inheritedKey?: string;
}

export interface ExternalIdentity {
  /** The provider, a colon, and the name there. */
  key: string;
  name: string;
  email: string | null;
}

export type CodePurpose =
  "signUp" | "recovery" | "externalLink" | "pinReset" | "passwordChange" | "accountDeletion";

/** What a right code proves. */
export interface CodeSubject {
  purpose: CodePurpose;
  email: string;
  identityKey?: string;
  /** Whose try the code was, unless it was anybody's who knows the address. */
  countedFor?: string;
}

/** It expires long after its code, so that a late answer is told so and a new code can be asked for. */
export interface Challenge extends CodeSubject, Expiring {
  codeDigest: string;
  sentAt: number;
  attemptsLeft: number;
}

/** A sign-in that went out to a provider and has to come back on the same device. */
export interface ProviderVisit extends Expiring {
  provider: "google" | "vk";
  deviceId: string;
  verifierDigest: string;
  /** The profile of the app's page that opened the provider's. */
  profile?: string;
  /** The browser's side is done. */
  outcome?: { codeDigest: string; credential: string };
}

export interface Push extends Expiring {
  id: string;
  /** When it is due. */
  at: number;
  data: Record<string, string>;
}

/**
 * Every change in here, at any depth and from anywhere, is on disk before the server next says anything.
 * A new table needs a line here and one in `emptyState`, no more. It may hold plain records, arrays, Maps
 * and Sets; timers and sockets belong on `Backend`. A field is cleared by assigning `undefined`.
 *
 * Tables are Maps, never plain objects: their keys come from requests.
 */
export interface State {
  secrets: { tokenKey: string; frankingKey: string; noticeKey: string };
  clockOffsetMs: number;
  /** Laid over the default app configuration. */
  appConfig: Record<string, unknown>;
  /** Older builds are told to update. */
  refuseBelow: number;

  accounts: Map<string, Account>;
  /** Account ids by user name and by e-mail address, in lower case, and by outside identity. */
  userNames: Map<string, string>;
  /** The ids of those whose mood is still to end. */
  usersInMood: Set<string>;
  emails: Map<string, string>;
  identities: Map<string, string>;
  /** Account ids by confirmed number. */
  phoneNumbers: Map<string, string>;

  /** By the digest of the token. */
  refreshGrants: Map<string, RefreshGrant>;
  /** By `authHash`. */
  challenges: Map<string, Challenge>;
  phoneChallenges: Map<string, PhoneChallenge>;
  externalSignUps: Map<string, ExternalIdentity & Expiring>;
  /** By `state`. */
  providerVisits: Map<string, ProviderVisit>;
  floodWindows: Map<string, Expiring & { tries: number }>;
  /** By the digest of the token in the address. */
  cabinetVisits: Map<string, Expiring & { userId: string; product: Product; profile?: string }>;

  /** All three go by id. */
  links: Map<string, Link>;
  endedSwitches: Map<string, EndedSwitch>;
  consoleLogins: Map<string, ConsoleLogin>;

  /** Whose each identity key is, or was lately, by its bytes. */
  identityKeys: Map<string, Expiring & { userId: string }>;

  conversations: Map<string, Conversation>;
  /** Conversation ids by the pair of their members. */
  directChats: Map<string, string>;
  /** Conversation ids by invite token. */
  invites: Map<string, string>;
  /** By reporter and `randomId`, oldest first. */
  reports: Map<string, Report>;
  /** The requests that have restored a streak, by user, conversation and `randomId`. */
  streakRestores: Map<string, Expiring>;

  /** By id. */
  directCalls: Map<string, DirectCall>;
  /** Those that ring or run, by the user id of each of their two sides. */
  runningDirectCalls: Map<string, DirectCall>;
  /** By id, and for good: a bubble may ask about its call at any time. */
  groupCalls: Map<string, GroupCall>;
  /** By conversation id. */
  runningGroupCalls: Map<string, GroupCall>;

  /** By conversation id. */
  liveSessions: Map<string, LiveSession>;

  /** The device that registered a push token last. */
  pushOwners: Map<string, DeviceAddress>;
  /** Unacknowledged pushes by token, then by id. */
  pushQueues: Map<string, Map<string, Push>>;

  /** By name. */
  blobs: Map<string, StoredBlob>;
  /** Both kinds go by the digest of their token. */
  uploadTickets: Map<string, UploadTicket>;
  downloadTickets: Map<string, DownloadTicket>;
  /** By blob id. */
  chatMedia: Map<string, ChatMedia>;
  /** By user, conversation and `randomId`. */
  mediaUploads: Map<string, MediaUpload>;
}

function newSecrets(): State["secrets"] {
  const { privateKey } = generateKeyPairSync("ed25519");
  const noticeKey = privateKey.export({ type: "pkcs8", format: "pem" }).toString();
  return { tokenKey: randomToken(), frankingKey: randomToken(), noticeKey };
}

export function emptyState(secrets = newSecrets()): State {
  return {
    secrets,
    clockOffsetMs: 0,
    appConfig: {},
    refuseBelow: 0,
    accounts: new Map(),
    userNames: new Map(),
    usersInMood: new Set(),
    emails: new Map(),
    identities: new Map(),
    phoneNumbers: new Map(),
    refreshGrants: new Map(),
    challenges: new Map(),
    phoneChallenges: new Map(),
    externalSignUps: new Map(),
    providerVisits: new Map(),
    floodWindows: new Map(),
    cabinetVisits: new Map(),
    links: new Map(),
    endedSwitches: new Map(),
    consoleLogins: new Map(),
    identityKeys: new Map(),
    conversations: new Map(),
    directChats: new Map(),
    invites: new Map(),
    reports: new Map(),
    streakRestores: new Map(),
    directCalls: new Map(),
    runningDirectCalls: new Map(),
    groupCalls: new Map(),
    runningGroupCalls: new Map(),
    liveSessions: new Map(),
    pushOwners: new Map(),
    pushQueues: new Map(),
    blobs: new Map(),
    uploadTickets: new Map(),
    downloadTickets: new Map(),
    chatMedia: new Map(),
    mediaUploads: new Map(),
  };
}
