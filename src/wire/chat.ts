/*
 * Types the calls about conversations, their members, pins, invites and streaks, with the records
 * they carry. The list gives the caller's own view of each chat, such as mute and read marks,
 * while the details of one chat give its participants. People appear in these records by id, and
 * their cards travel beside them in `users`. Many of the calls that change something answer with
 * `WithPts` instead of the changed record.
 */
import type { Empty, Get, Post, WithPts } from "./method";
import type { AvatarSlots, InputUser, IsoTime, UserCard } from "./records";

export type ConversationType = "direct" | "group";
export type ParticipantRole = "member" | "admin";
export type PinScope = "self" | "all";

export interface WireStreak {
  /**
   * Any string, since a server may know styles that this app does not. `resolveStyle` turns those
   * into the ring.
   */
  style: string;
  length: number;
  best: number;
  anchorAt: IsoTime;
  lastPeriod?: number;
  /** The user who alone has written in `halfDayPeriod`. */
  halfDayBy?: string;
  /**
   * Read it together with `halfDayBy`, which says nothing about any other period.
   */
  halfDayPeriod?: number;
}

interface ConversationHead {
  id: string;
  conversationType: ConversationType;
  /**
   * The type does not tie null to `conversationType`, so a check for "direct" does not spare the
   * caller a check for null here.
   */
  peerUserId: string | null;
  title: string | null;
  avatarId: string | null;
  closed: boolean;
}

export interface ListedConversation extends ConversationHead {
  lastMessageAt: IsoTime | null;
  createdAt: IsoTime;
  /**
   * One moment stands for all messages up to it, so no message needs a mark of its own.
   */
  outboxDeliveredUpTo: IsoTime | null;
  outboxReadUpTo: IsoTime | null;
  muteUntil: IsoTime | null;
  pinnedAt: IsoTime | null;
  /**
   * Null when there is no streak to show. `chat.restoreStreak` answers with a bare `WireStreak`,
   * so whoever puts that in here must supply `hidden` as well.
   */
  streak: (WireStreak & { hidden: boolean }) | null;
  readOnly: boolean;
}

export interface Participant {
  userId: string;
  role: ParticipantRole;
  joinedAt: IsoTime;
}

export interface ConversationDetails extends ConversationHead {
  participants: Participant[];
  users: UserCard[];
}

export interface ReadParticipant {
  userId: string;
  joinedAt: IsoTime;
  readUpTo?: IsoTime;
  deliveredUpTo?: IsoTime;
}

/** Message ids are chosen by their senders, so only the pair names a message. */
export interface MessageTarget {
  /**
   * If Anna and Boris each send a message with the id "1", only this field keeps them apart. A map
   * keyed by `msgId` alone would mix them up.
   */
  senderId: string;
  msgId: string;
}

/**
 * The inherited `senderId` names the message's author, and `pinnedById` the one who pinned it;
 * they may differ. `scope` belongs to the pin, so removing a pin needs the same scope again.
 */
export interface WirePin extends MessageTarget {
  scope: PinScope;
  pinnedById: string;
  pinnedAt: IsoTime;
  expiresAt?: IsoTime;
}

/**
 * Serves both ways: as part of many inputs, and as the answer of calls that find, create or join a
 * chat. `chat.getConversation` is an exception and takes the same id as `id`.
 */
export interface InConversation {
  conversationId: string;
}

export interface ChatMethods {
  /** Complete, in one page: after a resync a device deletes every chat that it lacks. */
  "chat.getConversations": Get<Empty, { conversations: ListedConversation[]; users: UserCard[] }>;
  "chat.getConversation": Get<{ id: string }, ConversationDetails>;
  "chat.resolveDirect": Post<{ userId: InputUser }, InConversation>;
  "chat.deleteConversation": Post<InConversation & { revoke: boolean }, WithPts>;
  "chat.toggleConversationPin": Post<InConversation & { pinned: boolean }, { pinnedAt: IsoTime | null }>;
  "chat.updateNotifySettings": Post<
    InConversation & { muteUntil: IsoTime | null },
    { muteUntil: IsoTime | null }
  >;

  "chat.ackMessages": Post<{ ids: string[] }, Empty>;
  "chat.readHistory": Post<InConversation & { maxDate: IsoTime }, WithPts>;
  "chat.getReadParticipants": Get<InConversation, { participants: ReadParticipant[] }>;
  "chat.getPinnedMessages": Get<InConversation, { pins: WirePin[] }>;
  /** An answer without `pinnedAt`: not pinned in that scope now. */
  "chat.updatePinnedMessage": Post<
    InConversation & { target: MessageTarget; scope: PinScope; pinned: boolean },
    { pinnedAt?: IsoTime; expiresAt?: IsoTime }
  >;

  "chat.createGroup": Post<
    { randomId: string; title: string; userIds: InputUser[] },
    InConversation & WithPts
  >;
  "chat.addParticipants": Post<InConversation & { userIds: InputUser[] }, WithPts>;
  "chat.deleteParticipants": Post<InConversation & { userIds: InputUser[] }, WithPts>;
  "chat.updateParticipantRole": Post<InConversation & { userId: InputUser; role: ParticipantRole }, WithPts>;
  "chat.updateTitle": Post<InConversation & { title: string }, WithPts>;
  "chat.exportInvite": Post<InConversation, { inviteToken: string }>;
  "chat.resetInvite": Post<InConversation, { inviteToken: string }>;
  "chat.importInvite": Post<{ token: string }, InConversation & WithPts>;
}

/**
 * Changing the picture takes two calls in order: the first announces the two sizes and gets the
 * slots, the second names the avatar to use.
 */
export interface GroupAvatarMethods {
  "chat.uploadAvatar": Post<InConversation & { sizeFull: number; sizeSmall: number }, AvatarSlots>;
  "chat.updateAvatar": Post<InConversation & { avatarId: string }, WithPts>;
}

/**
 * A restore that must be paid for comes as an ordinary answer, so check `type` before reading
 * `streak`.
 */
export interface StreakMethods {
  "chat.updateStreakStyle": Post<InConversation & { style: string }, Empty>;
  "chat.toggleStreakHidden": Post<InConversation & { hidden: boolean }, Empty>;
  /** After the payment the same `randomId` restores the streak. */
  "chat.restoreStreak": Post<
    InConversation & { randomId: string },
    { type: "streakRestored"; streak: WireStreak } | { type: "streakRestorePaymentRequired" }
  >;
}
