/*
 * Describes the log of changes from which the devices of an account catch up with whatever is not
 * a message. Account changes stand alone, while changes of a conversation also carry its id;
 * `Update` joins the two, and `type` tells the entries apart. A device sends its position as `pts`
 * and gets back a page of updates with the user cards, or word that nothing is new or that the
 * position is of no use. The answer has a state in all three cases.
 */
import type { ConversationType, MessageTarget, PinScope, WireStreak } from "./chat";
import type { Empty, Get } from "./method";
import type { PhoneCall } from "./phone";
import type { IsoTime, UserCard } from "./records";
import type { ServiceNotice } from "./service";

export type ContactAction =
  "requested" | "accepted" | "rejected" | "deleted" | "blocked" | "unblocked" | "imported";
export type ParticipantAction = "added" | "deleted" | "promoted" | "demoted" | "accountDeleted";

/**
 * Some entries carry nothing but their type, such as `updatePremium` and `updateMoodPhotos`. They
 * say that something has changed but not what it is now, so the receiver has to get the new value
 * elsewhere.
 */
export type AccountUpdate =
  | { type: "updateUser"; user: UserCard }
  | { type: "updateContact"; userId: string; action: { type: ContactAction } }
  | { type: "updateDevice"; deviceId: string; action: { type: "added" | "changed" | "revoked" } }
  | { type: "updateE2eeDevicesChanged"; userId: string; date?: IsoTime }
  | {
      type: "updatePeerSecurity";
      userId: string;
      event: "phoneChanged" | "accountCompromised";
      level: "unconfirmed" | "confirmed" | "compromised";
      at: IsoTime;
      from?: IsoTime;
      to?: IsoTime;
    }
  | { type: "updateMoodPhotos" }
  | { type: "updatePrimarySwitch" }
  | { type: "updatePremium" }
  | { type: "updatePayment"; product: "phoneVerification" | "streakRestore" | "premium" }
  | { type: "updateServiceMessage"; message: ServiceNotice }
  | { type: "updateServiceRead"; maxSeq: number }
  | { type: "updatePhoneCall"; phoneCall: PhoneCall }
  | { type: "updateGroupCallInviteDiscarded"; callId: string }
  | { type: "updateChatMediaDeleted"; blobIds: string[]; reason: "moderation" | "author" };

/**
 * The intersection spreads over the union, so narrowing by `type` keeps `conversationId` beside
 * the fields of the chosen entry.
 */
export type ConversationUpdate = { conversationId: string } & (
  | {
      type: "updateChatCreated";
      conversationType: ConversationType;
      title?: string;
      peerUserId?: string;
      readOnly?: boolean;
      /** When the chat came into the user's list. A device may hear of it weeks later. */
      date?: IsoTime;
    }
  /** A chat that can come back has a date, and the messages after it are not concerned. */
  | { type: "updateChatDeleted"; date?: IsoTime }
  | {
      type: "updateChatParticipants";
      userId: string;
      byUserId: string;
      action: { type: ParticipantAction };
      date: IsoTime;
    }
  | { type: "updateChatTitle"; title: string; date: IsoTime }
  | { type: "updateChatAvatar"; avatarId: string | null }
  | { type: "updateChatNotifySettings"; muteUntil: IsoTime | null }
  | { type: "updateChatPinned"; pinnedAt: IsoTime | null }
  | { type: "updateChatStreak"; streak: WireStreak; restoredBy?: string; date?: IsoTime }
  | { type: "updateChatStreakStyle"; style: string }
  | { type: "updateChatStreakHidden"; hidden: boolean }
  | { type: "updateChatReadOnly"; readOnly: boolean }
  | { type: "updateChatClosed"; closed: boolean }
  | { type: "updateChatOutbox"; deliveredUpTo?: IsoTime; readUpTo?: IsoTime }
  | { type: "updateMessagesHidden"; messages: MessageTarget[]; notice: "law" | "copyright" | "rules" | "" }
  | (MessageTarget & {
      type: "updateMessagePinned";
      scope: PinScope;
      pinnedById: string;
      /** Missing: unpinned. */
      pinnedAt?: IsoTime;
      expiresAt?: IsoTime;
    })
  | { type: "updateLiveLocation" }
  | { type: "updateGroupCall" }
  | { type: "updateGroupCallInvite"; callId: string; inviterId: string; expiresAt: IsoTime }
);

/** An entry of an account's log: everything that happens and is not a message. */
export type Update = AccountUpdate | ConversationUpdate;

/**
 * Picks the entry by its literal: `UpdateOf<"updateChatTitle">` has `title`, `date` and
 * `conversationId`. A literal that no entry has is a type error rather than `never`.
 */
export type UpdateOf<Type extends Update["type"]> = Extract<Update, { type: Type }>;

/**
 * The position is a string, so `<` would compare it by characters and put "10" before "9".
 */
export interface UpdatesState {
  pts: string;
}

/**
 * Only the first variant has entries. While its `hasMore` is true, one page does not bring the
 * device up to date, and it has to ask again from the new state.
 */
export type DifferencePage =
  | {
      type: "updates.difference";
      updates: Update[];
      users: UserCard[];
      state: UpdatesState;
      hasMore: boolean;
    }
  | { type: "updates.differenceEmpty"; state: UpdatesState }
  /** The position is unknown or older than the kept log: the device has to read everything anew. */
  | { type: "updates.differenceTooLong"; state: UpdatesState };

export interface UpdatesMethods {
  "updates.getState": Get<Empty, UpdatesState>;
  "updates.getDifference": Get<{ pts?: string; limit: number }, DifferencePage>;
}
