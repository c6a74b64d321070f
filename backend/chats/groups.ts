/*
 * Runs the life of a group: creation, joining, leaving, roles, title, avatar, invite and deletion.
 * managedGroup does the checks for a change by an admin; functions that take a ready Conversation
 * do not check the caller's role again. Membership is held twice, in the group's members and in
 * the account's conversationIds, and both must change together. Updates go to whoever is a member
 * at that moment, so an arrival is announced after adding and a departure before dropping.
 */
import type { ParticipantRole } from "../../src/wire/chat";
import type { ParticipantAction } from "../../src/wire/updates";
import { requireNoCalmDown } from "../accounts/accounts";
import type { Backend, Caller } from "../backend";
import { countNews } from "../core/flood";
import { refuse } from "../core/refusal";
import { randomHex } from "../core/secrets";
import { DAY_MS, findUnexpired } from "../core/time";
import { setAvatar } from "../files/avatars";
import { settleGroupCall } from "../groupCalls/lifecycle";
import { settleLiveSession, tellOfLiveSession } from "../location/sessions";
import type { Account } from "../state/account";
import type { Conversation, Member } from "../state/conversation";
import { groupsOf } from "./audience";
import {
  addMember,
  createConversation,
  dropOwnPins,
  type Membership,
  memberAccounts,
  membershipOf,
  nextStamp,
  presentStamp,
  reveal,
  tellMembers,
} from "./conversations";

const MAX_MEMBERS = 200;
const RANDOM_ID_LIFE_MS = DAY_MS;

/**
 * Membership is checked before the type, so an outsider is not told whether the id belongs to a
 * group.
 */
export function groupMembership(caller: Caller, conversationId: string): Membership {
  const membership = membershipOf(caller, conversationId);
  return membership.conversation.type === "group" ? membership : refuse("CHAT_NOT_GROUP");
}

export function requireAdmin({ role }: Member): void {
  if (role !== "admin") refuse("CHAT_NOT_ADMIN");
}

export function requireOpen({ closed }: Conversation): void {
  if (closed) refuse("CHAT_CLOSED");
}

/** A group that the caller is about to change. */
export function managedGroup(caller: Caller, conversationId: string): Conversation {
  const { conversation, member } = groupMembership(caller, conversationId);
  // A closed group answers CHAT_CLOSED even to a plain member. Counting comes last, so an attempt
  // refused here is not counted.
  requireOpen(conversation);
  requireAdmin(member);
  countNews(caller);
  return conversation;
}

/**
 * Takes the size the group would have after the change: 200 passes, 201 is refused.
 */
function requireRoom(memberCount: number): void {
  if (memberCount > MAX_MEMBERS) refuse("CHAT_PARTICIPANT_LIMIT", { limit: MAX_MEMBERS });
}

/** Only contacts can be added, or a group would be a way to write to somebody who has not agreed to it. */
function requireContacts(account: Account, others: Account[]): void {
  if (!others.every(({ id }) => account.contacts.has(id))) refuse("CONTACT_NOT_FOUND");
}

/**
 * Takes those who would be left after the change. An empty list passes, which lets the last member
 * go.
 */
function requireAnAdmin(remaining: Member[]): void {
  if (remaining.length > 0 && !remaining.some(({ role }) => role === "admin")) refuse("CHAT_LAST_ADMIN");
}

function announce(caller: Caller, group: Conversation, userId: string, type: ParticipantAction): void {
  const { backend, account } = caller;
  // presentStamp does not move the conversation's stamp on, so several announcements in a row may
  // carry the same date.
  const change = { userId, byUserId: account.id, action: { type }, date: presentStamp(backend, group) };
  tellMembers(backend, group, { type: "updateChatParticipants", conversationId: group.id, ...change });
}

/** Gives the id of the group. */
export function createGroup(caller: Caller, randomId: string, title: string, invited: Account[]): string {
  const { backend, account } = caller;
  // A repeated request ends here for a day, before the checks and the counting, so a retry makes
  // no second group.
  const earlier = findUnexpired(account.createdGroups, randomId, backend.now());
  if (earlier) return earlier.conversationId;

  // Drops repeats and the creator: from [creator, b, b] only b is left, and the size checked below
  // is 2.
  const others = [...new Set(invited)].filter((other) => other !== account);
  requireNoCalmDown(caller, "chatCreate");
  requireRoom(others.length + 1);
  requireContacts(account, others);
  countNews(caller);

  const group = createConversation(backend, "group", title);
  addMember(group, account, "admin");
  for (const other of others) addMember(group, other, "member");
  // addMember leaves people hidden; reveal shows the group and sends the update that tells them of
  // it. It runs once everybody is in.
  for (const member of group.members.values()) reveal(backend, group, member);
  account.createdGroups.set(randomId, {
    conversationId: group.id,
    expiresAt: backend.now() + RANDOM_ID_LIFE_MS,
  });
  return group.id;
}

/**
 * The newcomers must be distinct and not yet members. Otherwise the size would come out too high
 * and addMember would replace an existing member's record, role included.
 */
function admit(caller: Caller, group: Conversation, newcomers: Account[]): void {
  requireRoom(group.members.size + newcomers.length);
  countNews(caller, newcomers.length);
  // One new stamp for the whole batch, later than those given out in this group before.
  const joinedAt = nextStamp(caller.backend, group);
  for (const newcomer of newcomers) {
    // Made visible directly, without the update that reveal sends: the newcomer is already in the
    // member map and so gets the "added" announcement. With [x, y], x hears of both, but y only of
    // y.
    addMember(group, newcomer, "member", joinedAt).visible = true;
    announce(caller, group, newcomer.id, "added");
    tellOfLiveSession(caller.backend, newcomer, group.id);
  }
}

export function addParticipants(caller: Caller, group: Conversation, invited: Account[]): void {
  // Present members are left out first, so naming one who is not the caller's contact does not
  // fail the request.
  const newcomers = [...new Set(invited)].filter(({ id }) => !group.members.has(id));
  requireContacts(caller.account, newcomers);
  admit(caller, group, newcomers);
}

/** Anybody may leave, even a closed group. */
export function removeParticipants(caller: Caller, conversationId: string, accounts: Account[]): void {
  // Just the caller's own account makes this a departure, which needs neither an open group nor
  // the admin role. An empty list counts as one too and removes nobody.
  const isLeaving = accounts.every((account) => account === caller.account);
  const group = isLeaving
    ? groupMembership(caller, conversationId).conversation
    : managedGroup(caller, conversationId);
  const goingIds = new Set(accounts.map(({ id }) => id));
  // Judged on the outcome before anybody is dropped, so a refusal leaves the group as it was. A
  // sole admin with two plain members cannot go, but can when alone or when removing them in the
  // same request.
  requireAnAdmin([...group.members.values()].filter(({ userId }) => !goingIds.has(userId)));

  for (const account of accounts) {
    // Skips strangers, and also an account listed twice, which is already gone the second time.
    if (!group.members.has(account.id)) continue;
    // Announced first so that the one who goes is told as well.
    announce(caller, group, account.id, "deleted");
    dropMember(group, account);
  }
  settleGroupCall(caller.backend, group.id);
  settleLiveSession(caller.backend, group.id);
  if (group.members.size === 0) deleteGroup(caller.backend, group);
}

/** A deleted account cannot name a successor, so the member who has been there longest takes over. */
export function leaveAllGroups(caller: Caller): void {
  const { backend, account } = caller;
  for (const group of groupsOf(backend, account)) {
    const remaining = [...group.members.values()].filter(({ userId }) => userId !== account.id);
    // A Map keeps insertion order and rejoining puts a person at the end, so the first one left
    // has been in longest.
    const [eldest] = remaining;
    // Done while the leaver is still a member, and without requireOpen, so a closed group gets its
    // new admin too.
    if (eldest && !remaining.some(({ role }) => role === "admin"))
      setRole(caller, group, eldest.userId, "admin");
    announce(caller, group, account.id, "accountDeleted");
    dropMember(group, account);
    if (!eldest) deleteGroup(backend, group);
  }
}

/**
 * Undoes both halves of the membership. The id stays in formerMemberIds when the person is added
 * again, so that set may name present members.
 */
function dropMember(group: Conversation, account: Account): void {
  group.members.delete(account.id);
  group.formerMemberIds ??= new Set();
  group.formerMemberIds.add(account.id);
  account.conversationIds.delete(group.id);
  dropOwnPins(group, account.id);
}

export function setRole(caller: Caller, group: Conversation, userId: string, role: ParticipantRole): void {
  const member = group.members.get(userId) ?? refuse("USER_NOT_FOUND");
  if (member.role === role) return;
  // Tried on a copy, so that a refused demotion leaves the member's role untouched.
  requireAnAdmin([...group.members.values()].map((other) => (other === member ? { ...other, role } : other)));
  member.role = role;
  announce(caller, group, userId, role === "admin" ? "promoted" : "demoted");
}

export function setTitle(caller: Caller, group: Conversation, title: string): void {
  if (group.title === title) return;
  group.title = title;
  const date = presentStamp(caller.backend, group);
  tellMembers(caller.backend, group, { type: "updateChatTitle", conversationId: group.id, title, date });
}

export function setGroupAvatar(backend: Backend, group: Conversation, avatarId: string): void {
  if (group.avatarId === avatarId) return;
  setAvatar(backend, group, avatarId);
  tellMembers(backend, group, { type: "updateChatAvatar", conversationId: group.id, avatarId });
}

/**
 * The members must be told before the group is taken from their accounts and from the state. The
 * invite goes too, so no token is left pointing at the group. When the last member has just left,
 * nobody remains to be told.
 */
export function deleteGroup(backend: Backend, group: Conversation): void {
  setAvatar(backend, group, null);
  tellMembers(backend, group, { type: "updateChatDeleted", conversationId: group.id });
  for (const account of memberAccounts(backend, group)) account.conversationIds.delete(group.id);
  if (group.inviteToken) backend.state.invites.delete(group.inviteToken);
  backend.state.conversations.delete(group.id);
  settleGroupCall(backend, group.id);
}

export function resetInvite({ state }: Backend, group: Conversation): string {
  // The old token is removed before it is overwritten, which leaves one working invite per group.
  if (group.inviteToken) state.invites.delete(group.inviteToken);
  group.inviteToken = randomHex();
  state.invites.set(group.inviteToken, group.id);
  return group.inviteToken;
}

export function joinByInvite(caller: Caller, token: string): Conversation {
  const { backend, account } = caller;
  const groupId = backend.state.invites.get(token.toLowerCase());
  // An unknown token and a token whose group is gone get the same refusal.
  const group = (groupId && backend.state.conversations.get(groupId)) || refuse("CHAT_INVITE_INVALID");
  const member = group.members.get(account.id);
  // Somebody who is already in is let through even if the group is closed, uncounted and
  // unannounced, and gets the chat back in the list if it was hidden. A new person needs an open
  // group but no contact among the members.
  if (member) {
    reveal(backend, group, member);
  } else {
    requireOpen(group);
    admit(caller, group, [account]);
  }
  return group;
}
