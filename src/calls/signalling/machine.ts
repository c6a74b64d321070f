import type { PhoneCallOf } from "../../wire/phone";
import type { ActiveCallRecord, Dialling, IncomingCallRecord } from "../state/callStore";
import type { CallEntries, CallHistoryEntry } from "../state/historyEntries";

export interface DirectCalls {
  /** The newest call that rings here. */
  incomingCall: IncomingCallRecord | null;
  /** It may also be a group call, which this folder leaves alone. */
  activeCall: ActiveCallRecord | null;
  dialling: Dialling | null;
  entries: CallEntries;
}

/** "answer" is the server's answer to a question, and "press" a press on the notification. */
export type RingSource = "push" | "hiddenPush" | "update" | "answer" | "press";

export type CallEndPush = "call_cancelled" | "call_ended" | "call_rejected";

export type CallEvent =
  // The user
  | { type: "dialled"; call: Dialling }
  /** The user has thought better of it before the server answered. */
  | { type: "takenBack"; diallingId: string }
  | { type: "accepted" | "declined" | "hungUp"; callId: string }
  // The answers to this device's requests
  | { type: "placed"; diallingId: string; call: PhoneCallOf<"phoneCallWaiting">; peerName: string }
  | { type: "notPlaced"; diallingId: string; unavailableUserId?: string }
  | { type: "entered"; call: PhoneCallOf<"phoneCall">; peerName: string }
  | { type: "notEntered"; callId: string; because: "noPermission" | "over" | "taken" | "failure" }
  // The server
  | { type: "rang"; call: IncomingCallRecord; by: RingSource }
  | { type: "taken"; callId: string }
  /** `reason` is the server's: "missed", "busy", "hangup". */
  | { type: "ended"; callId: string; reason?: string; push?: CallEndPush }
  // The conference, the clock, and the start of the app
  | { type: "peerCame" | "lineUp" | "lineDown" | "roomClosed" | "timeUp" | "closed"; callId: string }
  /** `left` is the history that earlier runs have stored. It may be readable only when this one has begun its own. */
  | { type: "restarted"; left: CallEntries };

export type Report = (event: CallEvent) => void;

export type CallEffect =
  | { type: "place"; call: Dialling }
  | { type: "answer"; call: IncomingCallRecord }
  /** Tells the server that the ring has arrived, and asks whether it still holds. */
  | { type: "acknowledge"; call: IncomingCallRecord; showNotification: boolean }
  | { type: "hangUp" | "stopRinging"; callId: string }
  /** Leaves the room. */
  | { type: "close"; callId: string; tellServer: boolean; talkSec?: number }
  /** Reports "timeUp". Without a time, that is when the server should have given up the callee. */
  | { type: "wait"; callId: string; until?: number }
  /** Whoever looks at the app finds an old one in the history. */
  | { type: "announceMissed"; entry: CallHistoryEntry; isOld: boolean }
  | { type: "withdrawMissed"; callId: string }
  | { type: "say"; text: "peerUnavailable" | "endedBeforeAccept" | "acceptFailed" | "lineLost" }
  | { type: "openHistory" }
  /** No push has woken the phone, which its settings may be able to cure. */
  | { type: "offerBackgroundSetup"; callerId: string };

export interface Step {
  calls: DirectCalls;
  effects: readonly CallEffect[];
}

export const to = (calls: DirectCalls, ...effects: CallEffect[]): Step => ({ calls, effects });
