// This folder holds the state of calls. This store says what rings and what runs on this device right now: the
// navigator opens the ringing screens from it, and the app's root lays the running call over everything.
import { create } from "../../platform/store";
import type { CallRoom, PhoneCallOf } from "../../wire/phone";

export interface IncomingCallRecord {
  callId: string;
  callerId: string;
  callerName: string;
  callerAvatarId?: string;
  video: boolean;
  /** Unix time in seconds, by this phone's clock. */
  expiresAt?: number;
  /** When the caller dialled, as the update log tells it. */
  requestedAt?: number;
  /** The user has accepted, and the server has not answered yet. */
  isBeingAnswered?: true;
  /** Meanwhile the server has told that the call was accepted, here or on another device. */
  isTaken?: true;
}

/** A call that the user has asked for, until the server has answered. */
export interface Dialling {
  /** The server knows the request by it, and an answer that comes late is told from that of the next call. */
  id: string;
  userId: string;
  name: string;
  video: boolean;
}

/** A group's call that the user has started or joined, until the server has answered. */
export interface Joining {
  conversationId: string;
  name: string;
}

export interface IncomingGroupCallRecord {
  callId: string;
  conversationId: string;
  inviterId: string;
  title: string;
  /** Unix time in seconds, by the server's clock: the end that it names tells one ring from the next. */
  expiresAt?: number;
  autoJoin?: boolean;
}

/** The caller holds a "phoneCallWaiting" for the whole call, and the callee a "phoneCall". */
export type ActiveDirectCall = PhoneCallOf<"phoneCallWaiting" | "phoneCall"> & {
  peerName: string;
  peerUserId: string;
  /** When the peer first came into the room. */
  talkStartedAt?: number;
  /** Since when the two neither hear nor see each other. */
  apartSince?: number;
  /** The room is being left. */
  isEnding?: true;
};

export interface ActiveGroupCall extends CallRoom {
  type: "groupCall";
  id: string;
  conversationId: string;
  title: string;
  isModerator: boolean;
  video: false;
  /** This device started the call and rang members. */
  rang?: true;
}

export type ActiveCallRecord = ActiveDirectCall | ActiveGroupCall;

export interface Calls {
  incomingCall: IncomingCallRecord | null;
  /** An invite outlives the start and the end of another call. */
  incomingGroupCall: IncomingGroupCallRecord | null;
  activeCall: ActiveCallRecord | null;
  dialling: Dialling | null;
  joining: Joining | null;
}

/** What the server tells the running group call. */
interface GroupCallSignals {
  groupCallEndedId: string | null;
  /** A moderator's latest request to mute this user; `nonce` counts the requests. */
  groupCallMute: { callId: string; nonce: number } | null;
}

/** The actions are those of group calls. Of calls between two, only `signalling/runner.ts` writes here. */
export interface CallState extends Calls, GroupCallSignals {
  setIncomingGroupCall(invite: IncomingGroupCallRecord | null): void;
  notifyGroupCallEnded(callId: string): void;
  notifyGroupCallMute(callId: string): void;
  enterGroupCall(call: ActiveGroupCall): void;
  leaveGroupCall(callId: string): void;
}

const NO_SIGNALS: GroupCallSignals = { groupCallEndedId: null, groupCallMute: null };

export const useCallStore = create<CallState>()((set, get) => ({
  incomingCall: null,
  incomingGroupCall: null,
  activeCall: null,
  dialling: null,
  joining: null,
  ...NO_SIGNALS,

  setIncomingGroupCall: (incomingGroupCall) => set({ incomingGroupCall }),
  notifyGroupCallEnded: (callId) => set({ groupCallEndedId: callId }),
  notifyGroupCallMute: (callId) =>
    set({ groupCallMute: { callId, nonce: (get().groupCallMute?.nonce ?? 0) + 1 } }),
  enterGroupCall: (activeCall) => set({ activeCall, ...NO_SIGNALS }),
  leaveGroupCall(callId) {
    if (get().activeCall?.id === callId) set({ activeCall: null, ...NO_SIGNALS });
  },
}));
