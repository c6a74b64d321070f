// This folder holds the state of calls. This store says what rings and what runs on this device right now: the
// navigator opens the ringing screens from it, and the app's root lays the running call over everything.
import { create } from "../../platform/store";
import type { IncomingCallParams, IncomingGroupCallParams } from "../../routes/routes";
import type { CallRoom, PhoneCallOf } from "../../wire/phone";

export type IncomingCallRecord = IncomingCallParams;
export type IncomingGroupCallRecord = IncomingGroupCallParams;

/** The caller holds a "phoneCallWaiting" for the whole call, and the callee a "phoneCall". */
export type ActiveDirectCall = PhoneCallOf<"phoneCallWaiting" | "phoneCall"> & {
  peerName: string;
  peerUserId: string;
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

export const activeCallId = (call: ActiveCallRecord): string => call.id;

export interface Calls {
  incomingCall: IncomingCallRecord | null;
  /** An invite outlives the start and the end of another call. */
  incomingGroupCall: IncomingGroupCallRecord | null;
  activeCall: ActiveCallRecord | null;
}

/** What the server tells the running call. */
interface CallSignals {
  endRequested: boolean;
  groupCallEndedId: string | null;
  /** A moderator's latest request to mute this user; `nonce` counts the requests. */
  groupCallMute: { callId: string; nonce: number } | null;
}

export interface CallState extends Calls, CallSignals {
  setIncomingCall(call: IncomingCallRecord | null): void;
  setIncomingGroupCall(invite: IncomingGroupCallRecord | null): void;
  notifyGroupCallEnded(callId: string): void;
  notifyGroupCallMute(callId: string): void;
  setActiveCall(call: ActiveCallRecord): void;
  clearCall(): void;
  /** The running call ends itself when it sees the request. Without one, the ringing call is dropped. */
  requestEndActiveCall(): void;
}

const NO_SIGNALS: CallSignals = { endRequested: false, groupCallEndedId: null, groupCallMute: null };

export const useCallStore = create<CallState>()((set, get) => ({
  incomingCall: null,
  incomingGroupCall: null,
  activeCall: null,
  ...NO_SIGNALS,

  setIncomingCall: (incomingCall) => set({ incomingCall }),
  setIncomingGroupCall: (incomingGroupCall) => set({ incomingGroupCall }),
  notifyGroupCallEnded: (callId) => set({ groupCallEndedId: callId }),
  notifyGroupCallMute: (callId) =>
    set({ groupCallMute: { callId, nonce: (get().groupCallMute?.nonce ?? 0) + 1 } }),
  setActiveCall: (activeCall) => set({ activeCall, incomingCall: null, ...NO_SIGNALS }),
  clearCall: () => set({ activeCall: null, incomingCall: null, ...NO_SIGNALS }),
  requestEndActiveCall: () => set(get().activeCall ? { endRequested: true } : { incomingCall: null }),
}));
