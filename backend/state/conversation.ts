import type { ConversationType, ParticipantRole, WirePin, WireStreak } from "../../src/wire/chat";
import type { IsoTime } from "../../src/wire/records";

export interface Member {
  userId: string;
  role: ParticipantRole;
  joinedAt: IsoTime;
  /** False while the chat is not in this member's list; the next message puts it there. */
  visible: boolean;
  /** What had been written by then is gone from this member's devices. */
  deletedAt?: IsoTime;
  muteUntil: IsoTime | null;
  pinnedAt: IsoTime | null;
  streakHidden?: boolean;
  lastWroteAt?: IsoTime;
  /** How far this member has come with the others' messages. */
  inbox: Marks;
  /** How far the furthest of the others has come with this member's. */
  outbox: Marks;
}

/** Times in the wire's format, which sorts as text. */
export interface Marks {
  deliveredUpTo?: IsoTime;
  readUpTo?: IsoTime;
}

export interface Conversation {
  id: string;
  type: ConversationType;
  title: string | null;
  avatarId?: string | null;
  createdAt: IsoTime;
  closed: boolean;
  /** By user id, in the order in which they joined. */
  members: Map<string, Member>;
  /** They may still report what they saw here. */
  formerMemberIds?: Set<string>;
  /** The latest time given to anything in it; the next one is later. */
  lastStamp: number;
  lastMessageAt: IsoTime | null;
  /** Newest first. */
  pins: WirePin[];
  streak?: WireStreak;
  /** This names the period in which the last reminder of the streak went out. */
  streakRemindedIn?: string;
  inviteToken?: string;
}
