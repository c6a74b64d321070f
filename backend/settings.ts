import type { IceServer } from "../src/wire/rooms";
import { MINUTE_MS, SECOND_MS } from "./core/time";

/** What slows an attacker down, and would slow tests down too. A limit or a wait of 0 is switched off. */
export interface Guards {
  codeResendWaitMs: number;
  /** The first pause after wrong PINs; each further one is twice as long. */
  pinPauseMs: number;
  /** Wrong passwords in a quarter of an hour: for one login, and apart from that on each phone of its account. */
  passwordTries: number;
  /** For one address and purpose. */
  codesPerDay: number;
  recoveriesPerDay: number;
  /**
   * Sign-ins to one account that make a new phone wait. Apart from them, its password may be recovered as often, and each
   * such phone may ask again as often.
   */
  switchesPerDay: number;
  /** Changes of what one device says of itself: its name, its push token, the key for its chats. */
  deviceChangesPerDay: number;
  /** Texted codes with which the new phones of one account may confirm themselves. */
  switchCodesPerDay: number;
  /** Numbers that one account may ask to take: each answer tells whether somebody has it. */
  phoneNumbersPerDay: number;
  /**
   * Changes of what others are told of: the profile, groups, pins, calls and shares. An account's phone has as many as
   * all its linked devices together.
   */
  newsPerDay: number;
  /** All else that is written, counted alike: a modified client can send what no screen shows as a message, too. */
  messagesPerHour: number;
  /** Edits, deletions and reactions, counted as `newsPerDay`. A phone is through with so many in a few seconds. */
  changesPerHour: number;
  /** From one user for one device. A key that was left out is asked for when a message needs it. */
  unreadKeys: number;
  /** New ones from one user for one device, which is noted as their holder. A client begins far fewer. */
  groupSessionsPerDay: number;
  /** Of each kind, from one user to another who is no contact: requests, withdrawals and blocks. */
  strangerNoticesPerHour: number;
  /** From one account. */
  reportsPerDay: number;
  /** Of all devices of an account. Until others have heard of new keys, what they send to it is refused. */
  keyPublicationsPerHour: number;
  /** Of one user into the room of one call: each entry makes all others connect anew. */
  roomEntriesPerMinute: number;
  /** By one user on the phone of another: more than anybody dials who calls again on a bad line. */
  callRingsPerFiveMinutes: number;
  /** By one user on the phone of another, in whatever group. */
  groupCallRingsPerFiveMinutes: number;
  /** The N of scrypt: a power of two, at least 2. */
  hashCost: number;
}

export const DEFAULT_GUARDS: Guards = {
  codeResendWaitMs: MINUTE_MS,
  pinPauseMs: 30 * SECOND_MS,
  passwordTries: 10,
  codesPerDay: 20,
  recoveriesPerDay: 5,
  switchesPerDay: 10,
  deviceChangesPerDay: 50,
  switchCodesPerDay: 5,
  phoneNumbersPerDay: 20,
  // Each leaves up to three entries in a log, which keeps 10,000, so a phone that was off for a day finds its place.
  newsPerDay: 1000,
  messagesPerHour: 3000,
  changesPerHour: 1000,
  // A friend's four lively groups take some four a day, and a device may be away for three months.
  unreadKeys: 1000,
  groupSessionsPerDay: 1000,
  // Somebody who tries the app out withdraws an invitation, and sends it again.
  strangerNoticesPerHour: 3,
  reportsPerDay: 50,
  keyPublicationsPerHour: 20,
  roomEntriesPerMinute: 30,
  callRingsPerFiveMinutes: 20,
  groupCallRingsPerFiveMinutes: 5,
  hashCost: 2 ** 15,
};

export const NO_GUARDS: Guards = {
  codeResendWaitMs: 0,
  pinPauseMs: 0,
  passwordTries: 0,
  codesPerDay: 0,
  recoveriesPerDay: 0,
  switchesPerDay: 0,
  deviceChangesPerDay: 0,
  switchCodesPerDay: 0,
  phoneNumbersPerDay: 0,
  newsPerDay: 0,
  messagesPerHour: 0,
  changesPerHour: 0,
  unreadKeys: 0,
  groupSessionsPerDay: 0,
  strangerNoticesPerHour: 0,
  reportsPerDay: 0,
  keyPublicationsPerHour: 0,
  roomEntriesPerMinute: 0,
  callRingsPerFiveMinutes: 0,
  groupCallRingsPerFiveMinutes: 0,
  hashCost: 2,
};

/** The addresses of map styles that take the place of the built-in ones. */
export interface MapStyles {
  light?: string;
  dark?: string;
}

export interface BackendOptions {
  /** 0: any free one. */
  port: number;
  /** The loopback address unless given. */
  host?: string;
  /** Origins beside its own whose pages may call the server, and under which it answers. */
  allowedOrigins?: string[];
  /** Pages may load from the origins of these, beside their own and the servers that `buildValues` names. */
  outsideAddresses?: string[];
  /** The STUN and TURN servers that the members of a call are told of. */
  iceServers?: IceServer[];
  /** Pages may load from their origins too. */
  mapStyles?: MapStyles;
  /** The folder of the built app. */
  pages?: string;
  /** Without it everything is kept in memory only. */
  dataDir?: string;
  /** Opens `/test/…` to callers on this machine. */
  testEndpoints?: boolean;
  log?: (line: string) => void;
  /** Adds a line to the log for every request. */
  logRequests?: boolean;
  /** What the page reads from `/build-values.js`. */
  buildValues?: Record<string, string | undefined>;
  guards?: Partial<Guards>;
}
