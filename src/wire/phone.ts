import type { Empty, Get, Post, WithPts } from "./method";
import type { InputUser, IsoTime } from "./records";

/** How long a call rings, unless the configuration says otherwise. A callee's phone rings for 60 s at most. */
export const RING_TIMEOUT_S = 60;

/** Where a call's sound and picture meet, and the token that admits one user there. */
export interface CallRoom {
  roomId: string;
  jitsiJwt: string;
  jitsiServerUrl: string;
}

/** "busy" is also what a declined call ends with. */
export interface DiscardReason {
  type: "hangup" | "missed" | "busy";
}

/** A call between two. `adminId` is the caller and `participantId` the callee. */
export type PhoneCall =
  | { type: "phoneCallRequested"; id: string; adminId: string; video: boolean; date: IsoTime }
  | ({ type: "phoneCallWaiting"; id: string; participantId: string; video: boolean } & CallRoom)
  | { type: "phoneCallAccepted"; id: string }
  | ({ type: "phoneCall"; id: string; adminId: string; video: boolean } & CallRoom)
  | { type: "phoneCallDiscarded"; id: string; reason: DiscardReason };

export type PhoneCallOf<Type extends PhoneCall["type"]> = Extract<PhoneCall, { type: Type }>;

export interface PhoneCallAnswer extends WithPts {
  phoneCall: PhoneCall;
}

export type GroupCallInviteState = "ringing" | "declined" | "missed";

export interface RunningGroupCall {
  type: "groupCall";
  id: string;
  conversationId: string;
  participants: { userId: string }[];
  invited: { userId: string; inviteState: GroupCallInviteState }[];
  /** How many rings this call has spent, and how many it may. */
  ringUsed: number;
  ringMax: number;
  /** The asking user is in the call, on whichever device. */
  selfInCall: boolean;
}

export interface DiscardedGroupCall {
  type: "groupCallDiscarded";
  id: string;
  conversationId: string;
  /** Seconds, possibly with a fraction. */
  duration: number;
  participantsCount: number;
}

export type GroupCallState =
  RunningGroupCall | DiscardedGroupCall | { type: "groupCallNone"; conversationId: string };

export interface GroupCallJoinResult extends CallRoom, WithPts {
  /** "phone.groupCallCreated" only when this very request made the call. */
  type: "phone.groupCallCreated" | "phone.groupCallJoined";
  call: RunningGroupCall;
  /** A moderator may end the call for all and mute the others. */
  isModerator: boolean;
}

export type GroupCallRing =
  { type: "ringAll" } | { type: "ringUsers"; userIds: string[] } | { type: "ringNone" };

interface OfCall {
  callId: string;
}

export interface PhoneCallMethods {
  "phone.requestCall": Post<{ userId: InputUser; randomId: string; video: boolean }, PhoneCallAnswer>;
  "phone.receivedCall": Post<OfCall, PhoneCallAnswer>;
  "phone.acceptCall": Post<OfCall, PhoneCallAnswer>;
  /** `duration` is the talk in whole seconds, null when it never began. */
  "phone.discardCall": Post<OfCall & { reason: DiscardReason; duration: number | null }, PhoneCallAnswer>;
}

export interface GroupCallMethods {
  "phone.createGroupCall": Post<
    { conversationId: string; randomId: string; video: boolean; ring: GroupCallRing },
    GroupCallJoinResult
  >;
  "phone.joinGroupCall": Post<OfCall, GroupCallJoinResult>;
  "phone.pingGroupCall": Post<OfCall, Empty>;
  "phone.leaveGroupCall": Post<OfCall, WithPts>;
  "phone.inviteToGroupCall": Post<OfCall & { userIds: string[] }, WithPts>;
  "phone.discardGroupCallInvite": Post<OfCall, WithPts>;
  "phone.discardGroupCall": Post<OfCall, WithPts>;
  "phone.muteGroupCallParticipant": Post<OfCall & { userId: string }, Empty>;
  /** Takes one of the two. An ended call is told of only when it is asked for by its id. */
  "phone.getGroupCall": Get<{ conversationId?: string; callId?: string }, GroupCallState>;
}

export const CALL_REACTIONS = ["❤️", "👍", "😂", "😍", "👏", "🔥", "🎉"] as const;
/** A tap sends one reaction and a long press a series. No other count is valid. */
export const SINGLE_COUNT = 1;
export const SERIES_COUNT = 10;
