/*
 * Keeps how two accounts stand to each other: requests, contacts, blocks and removals. Requests
 * and contacts are mirrored, with one entry on each account, while a block or a removal is held
 * only by the one who decided on it. An operation first checks the state, then changes it and
 * writes entries about the other person into one log or both. What a user could repeat without the
 * other's consent is told through a limited notice, and an answer from the other resets that
 * limit.
 */
import type { RelationType } from "../../src/wire/contacts";
import type { ContactAction } from "../../src/wire/updates";
import { accountOf } from "../accounts/accounts";
import type { Backend } from "../backend";
import { hangUpBetween } from "../calls/directCalls";
import { announceReadOnly } from "../chats/direct";
import { forgetTries, hasTryLeft } from "../core/flood";
import { refuse } from "../core/refusal";
import { MINUTE_MS } from "../core/time";
import { pushToAccount } from "../push/pushes";
import type { Account } from "../state/account";
import { appendUpdate } from "../updates/log";

/**
 * The size is compared before a contact is added, so an account with 999 may gain one more and one
 * with 1000 may not. Pending requests do not count.
 */
const MAX_CONTACTS = 1000;
/** For this long, somebody who asks again may not have heard that it worked. */
const REPEAT_WINDOW_MS = MINUTE_MS;

/**
 * The first match wins, so a block outranks whatever else is recorded. The answer is one-sided: it
 * tells neither that the other has blocked `self` nor that `self` once removed the other.
 */
export function relationTo(self: Account, otherId: string): RelationType {
  if (self.blocked.has(otherId)) return "contactRelationBlocked";
  if (self.contacts.has(otherId)) return "contactRelationContact";
  if (self.outgoingRequests.has(otherId)) return "contactRelationRequestSent";
  if (self.incomingRequests.has(otherId)) return "contactRelationRequestReceived";
  return "contactRelationNone";
}

/** Whether either of the two has blocked the other. */
export const isBlockedBetween = (a: Account, b: Account): boolean =>
  a.blocked.has(b.id) || b.blocked.has(a.id);

/**
 * Gives the pair in both orders, so that a loop body written for one side also keeps the mirrored
 * entry on the other.
 */
const bothWays = (a: Account, b: Account) =>
  [
    [a, b],
    [b, a],
  ] as const;

/**
 * `account` is the one whose log gets the entry, and `about` the one whom it names.
 */
function tell(backend: Backend, account: Account, about: Account, type: ContactAction): void {
  appendUpdate(backend, account, { type: "updateContact", userId: about.id, action: { type } });
}

function tellBoth(backend: Backend, a: Account, b: Account, type: ContactAction): void {
  for (const [self, other] of bothWays(a, b)) tell(backend, self, other, type);
}

/**
 * Tells of what a user can do over and over without the other's consent. Only the first time in an hour is worth an
 * entry in the other's log, which would else lose what still waits there.
 */
function tellStranger(backend: Backend, account: Account, about: Account, type: ContactAction): boolean {
  // Asking also spends the try, so this must run once for each notice. With a limit of 1, the
  // first call within the hour gives true and the next with the same key false.
  const isHeard = hasTryLeft(backend, "strangerNotice", noticeKey(account, about, type));
  if (isHeard) tell(backend, account, about, type);
  return isHeard;
}

/**
 * The key has a direction and a type: a notice to one about the other leaves the reverse
 * untouched, and a withdrawal can still be heard after the request has used its try.
 */
const noticeKey = (account: Account, about: Account, type: ContactAction) =>
  `${account.id}:${about.id}:${type}`;

/** Whoever has been answered is heard again at once: the answer may have been a mistake. */
function hearAgain(backend: Backend, self: Account, other: Account): void {
  // These are the types that go through tellStranger. Another one sent that way has to be added
  // here, or its count would outlast an answer.
  for (const type of ["requested", "rejected", "deleted"] as const)
    forgetTries(backend, "strangerNotice", noticeKey(self, other, type));
}

function dropRequests(a: Account, b: Account): void {
  for (const [self, other] of bothWays(a, b)) {
    self.incomingRequests.delete(other.id);
    self.outgoingRequests.delete(other.id);
  }
}

/**
 * Callers check blocks and room beforehand, and write any entry about the new contact themselves.
 * Old removals are cleared on both sides, so that they no longer stand in the way later.
 */
function beginContact(backend: Backend, a: Account, b: Account): void {
  dropRequests(a, b);
  for (const [self, other] of bothWays(a, b)) {
    self.contacts.set(other.id, backend.now());
    self.removed.delete(other.id);
  }
  announceReadOnly(backend, a, b);
}

function endContact(backend: Backend, a: Account, b: Account): void {
  // Contacts are mirrored, so one side answers for both. Blocking a stranger also comes through
  // here and must not announce a change to the chat.
  if (!a.contacts.has(b.id)) return;
  for (const [self, other] of bothWays(a, b)) self.contacts.delete(other.id);
  announceReadOnly(backend, a, b);
}

function requireRoom(account: Account): void {
  if (account.contacts.size >= MAX_CONTACTS) refuse("CONTACTS_LIMIT_REACHED", { limit: MAX_CONTACTS });
}

export function requestContact(backend: Backend, self: Account, other: Account): void {
  // This compares objects, not ids, so a copy of the same account would pass.
  if (self === other) refuse("CONTACT_SELF_FORBIDDEN");
  if (other.isDeleted) refuse("USER_NOT_FOUND");
  // A repeat soon after success ends quietly: for a request made at 0 ms, one at 59,999 ms
  // returns, and one at 60,000 ms is refused as pending. This must stand before the two refusals
  // below, which would otherwise answer the repeat.
  const since = self.contacts.get(other.id) ?? self.outgoingRequests.get(other.id);
  if (since !== undefined && backend.now() < since + REPEAT_WINDOW_MS) return;
  if (self.contacts.has(other.id)) refuse("CONTACT_ALREADY_EXISTS");
  if (self.outgoingRequests.has(other.id)) refuse("CONTACT_REQUEST_PENDING");
  // Asking somebody who has already asked counts as accepting. It comes before the look at
  // `removed`, so whoever removed the other can still take up their new request.
  if (self.incomingRequests.has(other.id)) {
    acceptContact(backend, self, other);
    return;
  }
  if (self.blocked.has(other.id) || self.removed.has(other.id)) refuse("CONTACTS_BLOCKED");
  if (other.blocked.has(self.id)) refuse("USER_PRIVACY_RESTRICTED");
  requireRoom(self);

  const now = backend.now();
  self.outgoingRequests.set(other.id, now);
  other.incomingRequests.set(self.id, now);
  tell(backend, self, other, "requested");
  // The request is already recorded on both sides, so it can be accepted even when neither entry
  // nor push goes out.
  if (!tellStranger(backend, other, self, "requested")) return;
  pushToAccount(backend, other, {
    type: "contact_invite",
    contactId: self.id,
    senderId: self.id,
    senderName: self.displayName,
    senderAvatarId: self.avatarId ?? "",
  });
}

export function acceptContact(backend: Backend, self: Account, asker: Account): void {
  if (self.contacts.has(asker.id)) return;
  if (!self.incomingRequests.has(asker.id)) refuse("CONTACT_NOT_FOUND");
  // The contact takes a place in both lists, and either may have filled up since the request was
  // made. A refusal here leaves the request pending.
  requireRoom(self);
  requireRoom(asker);

  hearAgain(backend, self, asker);
  tellBoth(backend, self, asker, "accepted");
  beginContact(backend, self, asker);
  pushToAccount(backend, asker, {
    type: "contact_accepted",
    contactId: self.id,
    accepterId: self.id,
    accepterName: self.displayName,
    accepterAvatarId: self.avatarId ?? "",
  });
}

/** Makes contacts of two who saved each other's numbers, unless one of them has decided against the other. */
export function introduce(backend: Backend, a: Account, b: Account): boolean {
  // Each side must agree for itself. A full list gives false here, not a refusal as in
  // requireRoom.
  const isWilling = ([self, { id }]: readonly [Account, Account]) =>
    !self.blocked.has(id) && !self.removed.has(id) && self.contacts.size < MAX_CONTACTS;
  if (a.contacts.has(b.id) || !bothWays(a, b).every(isWilling)) return false;
  beginContact(backend, a, b);
  return true;
}

/** Two contacts have begun or ceased to see each other's numbers. */
export function tellOfNumbers(backend: Backend, a: Account, b: Account): void {
  if (a.contacts.has(b.id)) tellBoth(backend, a, b, "imported");
}

/** Declines the other's request, or withdraws one's own. It cannot take back one that was accepted meanwhile. */
export function rejectContact(backend: Backend, self: Account, other: Account): void {
  if (self.contacts.has(other.id)) refuse("CONTACT_NOT_FOUND");
  if (!self.incomingRequests.has(other.id) && !self.outgoingRequests.has(other.id)) return;
  // Must be read before dropRequests deletes the entry that it looks at.
  const isWithdrawal = self.outgoingRequests.has(other.id);
  // Declining needs a fresh request from the other each time, so it is told without a limit.
  // Asking and withdrawing can be repeated alone.
  const tellOther = isWithdrawal ? tellStranger : tell;
  if (!isWithdrawal) hearAgain(backend, self, other);
  dropRequests(self, other);
  tell(backend, self, other, "rejected");
  tellOther(backend, other, self, "rejected");
}

export function removeContact(backend: Backend, self: Account, other: Account): void {
  if (!self.contacts.has(other.id)) return;
  // Only the remover keeps this mark. It stops introduce from joining the two again and `self`
  // from asking, while the other may still ask.
  self.removed.add(other.id);
  hearAgain(backend, self, other);
  tellBoth(backend, self, other, "deleted");
  endContact(backend, self, other);
}

export function endAllRelations(backend: Backend, self: Account): void {
  // The loops walk copies of the keys, because the calls inside delete from these maps.
  const asking = [...self.incomingRequests.keys(), ...self.outgoingRequests.keys()];
  for (const userId of asking) rejectContact(backend, self, accountOf(backend, userId));
  for (const userId of [...self.contacts.keys()]) removeContact(backend, self, accountOf(backend, userId));
  // Cleared last, since each removeContact above adds to `removed`.
  self.blocked.clear();
  self.removed.clear();
}

export function block(backend: Backend, self: Account, other: Account): void {
  if (self === other) refuse("CONTACT_SELF_FORBIDDEN");
  if (self.blocked.has(other.id)) return;
  self.blocked.set(other.id, backend.now());
  hearAgain(backend, self, other);
  // Must be chosen before endContact deletes the contact. Blocking and unblocking a stranger can
  // be repeated at will, so that notice is limited.
  const tellOther = self.contacts.has(other.id) ? tell : tellStranger;
  dropRequests(self, other);
  hangUpBetween(backend, self, other);
  tell(backend, self, other, "blocked");
  // To the blocked person it looks like a plain removal.
  tellOther(backend, other, self, "deleted");
  endContact(backend, self, other);
}

export function unblock(backend: Backend, self: Account, other: Account): void {
  // Deleting tells whether there was a block, so a second unblock writes nothing. The former
  // contact does not come back, and the other is not told.
  if (self.blocked.delete(other.id)) tell(backend, self, other, "unblocked");
}
