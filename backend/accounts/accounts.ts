/*
 * Finds accounts by name, address, number or outside identity, checks what may bar a user, and
 * creates accounts. The indexes in the state map a key to an account id, which `lookUp` turns into
 * the account, so whoever changes a name or an address must keep index and account in step. The
 * checks return nothing when all is well and leave through `refuse` otherwise, so the code after
 * them can rely on what they checked.
 */
import { randomUUID } from "node:crypto";
import type { Consents } from "../../src/wire/auth";
import { USER_NAME_PATTERN } from "../../src/wire/constants";
import type { CalmDownKind } from "../../src/wire/errors";
import type { InputUser } from "../../src/wire/records";
import type { Backend, Caller } from "../backend";
import { isRecord } from "../core/checks";
import { refuse } from "../core/refusal";
import type { Account } from "../state/account";
import { emptyLog } from "../updates/log";
import { appConfig } from "./configuration";

const EMAIL_PATTERN = /^[^\s@\p{Cc}]+@[^\s@.\p{Cc}]+(\.[^\s@.\p{Cc}]+)+$/u;

const lookUp = ({ state }: Backend, id: string | undefined) => (id ? state.accounts.get(id) : undefined);

export const findByUserName = (backend: Backend, userName: string) =>
  lookUp(backend, backend.state.userNames.get(userName.toLowerCase()));

export const findByEmail = (backend: Backend, email: string) =>
  lookUp(backend, backend.state.emails.get(email.toLowerCase()));

/** A number may be written with blanks, brackets and hyphens, and without its plus; a user name with an "@". */
export const bareLogin = (typed: string) => typed.replace(/^@|[\s()+-]/g, "").toLowerCase();

/** The number goes before the name, which anybody may choose to look like somebody's number. */
export const findByLogin = (backend: Backend, typed: string) =>
  findByEmail(backend, typed) ??
  lookUp(backend, backend.state.phoneNumbers.get(`+${bareLogin(typed)}`)) ??
  findByUserName(backend, typed.replace(/^@/, ""));

export const findByIdentity = (backend: Backend, identityKey: string) =>
  lookUp(backend, backend.state.identities.get(identityKey));

/** A phone that the account knows has tries of its own, which no stranger can use up. */
export const ownTries = (account: Account, fingerprint: string | undefined) =>
  fingerprint && account.knownHardware?.has(fingerprint) ? triesOn(account, fingerprint) : undefined;

/**
 * The key joins account and device, so that two accounts used on one phone do not share their
 * tries.
 */
export const triesOn = ({ id }: Account, fingerprint: string) => `${id}:${fingerprint}`;

/**
 * A deleted account is still found, since its record stays in the state with `isDeleted` set.
 */
export const accountOf = (backend: Backend, userId: string): Account =>
  lookUp(backend, userId) ?? refuse("USER_NOT_FOUND");

export const resolveUser = ({ backend, account }: Caller, user: InputUser): Account =>
  user.type === "inputUserSelf" ? account : accountOf(backend, user.userId);

/** Returns the address in the form in which it is stored, or nothing when `typed` is not an e-mail address. */
export function parseEmail(typed: string): string | undefined {
  const email = typed.trim().toLowerCase();
  return EMAIL_PATTERN.test(email) ? email : undefined;
}

/**
 * A name that breaks the pattern counts as unavailable too. A caller that has to tell the two
 * cases apart tests the pattern itself, as `createAccount` does.
 */
export const isUserNameAvailable = (backend: Backend, userName: string) =>
  USER_NAME_PATTERN.test(userName) && !findByUserName(backend, userName);

export function requireOpenRegistration(backend: Backend): void {
  const { features } = appConfig(backend);
  // Only an explicit `false` closes registration. A patch may have replaced `features` by
  // something that is no record, and then registration stays open.
  if (isRecord(features) && features.signUp === false) refuse("REGISTRATION_CLOSED");
}

export function requireNoBan({ now }: Backend, { ban }: Account): void {
  // A ban without `blockedUntil` has no end. One with a date stops counting when the clock reaches
  // it, though it stays on the account.
  if (ban && (!ban.blockedUntil || Date.parse(ban.blockedUntil) > now())) refuse("USER_BLOCKED", ban);
}

export const activeCalmDowns = ({ now }: Backend, account: Account) =>
  account.calmDowns.filter(({ until }) => Date.parse(until) > now());

export function requireNoCalmDown({ backend, account }: Caller, kind: CalmDownKind): void {
  const calmDown = activeCalmDowns(backend, account).find((active) => active.kind === kind);
  if (calmDown) refuse("CALMDOWN_ACTIVE", { calmDownKind: kind, calmDownUntil: calmDown.until });
}

type Profile = Pick<Account, "userName" | "displayName" | "email" | "password">;

/**
 * Checks everything before it writes anything, with no `await` in between, so two requests cannot
 * both find a name free. `profile.email` must be null or in the form that `parseEmail` returns: it
 * is stored as given, while `findByEmail` searches in lower case.
 */
export function createAccount(backend: Backend, profile: Profile, consents: Consents): Account {
  const { userName, email } = profile;
  requireOpenRegistration(backend);
  if (!consents.acceptTerms || !consents.acceptPersonalData) refuse("LEGAL_CONSENT_REQUIRED");
  if (!USER_NAME_PATTERN.test(userName)) refuse("USERNAME_INVALID");
  if (findByUserName(backend, userName)) refuse("USERNAME_OCCUPIED");
  if (email && findByEmail(backend, email)) refuse("EMAIL_OCCUPIED");

  const account: Account = {
    ...profile,
    id: randomUUID(),
    avatarId: null,
    role: "User",
    pinRequired: false,
    calmDowns: [],
    limits: {},
    privacy: { lastSeen: "contacts" },
    devices: new Map(),
    log: emptyLog(),
    contacts: new Map(),
    incomingRequests: new Map(),
    outgoingRequests: new Map(),
    blocked: new Map(),
    removed: new Set(),
    conversationIds: new Set(),
    createdGroups: new Map(),
  };
  const { accounts, userNames, emails } = backend.state;
  accounts.set(account.id, account);
  // The index takes the name in lower case, and the account keeps it as typed.
  userNames.set(userName.toLowerCase(), account.id);
  if (email) emails.set(email, account.id);
  return account;
}
