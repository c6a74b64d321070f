// The whole verification is one state, which changes only here.

import type { LimitWindow, SentCode } from "../../../wire/phoneCheck";
import { firstMethod } from "../methods";

/**
 * Server waits come in seconds, while the state holds points in time in milliseconds.
 */
const SECOND_MS = 1000;

export type PanelNotice = "phoneOccupied" | "alreadyLinked" | "sendFailed" | "methodUnavailable";
export type FailReason = "notConfirmed" | "attemptsExceeded" | "codeExpired";

/** A number in E.164, and the option key by which it is being proved. */
export interface Attempt {
  phone: string;
  method: string;
}

/** The server has asked to wait before sending by this option again. */
interface FloodMark {
  method: string;
  untilMs: number;
}

/**
 * Fields belong to the kinds that use them, so a deadline or a reason cannot linger after the kind
 * has changed. The flood mark stands outside the union because it can accompany several kinds.
 */
export type PhonePanelState = { flood?: FloodMark } & (
  | { kind: "disabled" }
  | { kind: "enterPhone"; notice?: PanelNotice }
  | { kind: "chooseMethod"; phone: string; notice?: PanelNotice }
  | ({
      kind: "sent";
      sent: SentCode;
      deadlineMs: number;
      resendAtMs: number;
      /**
       * Null until the server has rejected a code and said how many tries remain.
       */
      attemptsLeft: number | null;
    } & Attempt)
  | ({ kind: "failed"; reason: FailReason } & Attempt)
  | ({ kind: "limited"; window: LimitWindow; retryAtMs: number } & Attempt)
  | ({ kind: "payment"; awaiting: boolean } & Attempt)
  | { kind: "done" }
);

export type StateOf<Kind extends PhonePanelState["kind"]> = Extract<PhonePanelState, { kind: Kind }>;

/**
 * The hash ties the news to one sent code, so a late answer cannot end a newer attempt.
 */
type AttemptEvent = { authHash: string } & (
  | { type: "expired" }
  | { type: "codeRejected"; attemptsLeft: number }
  | { type: "codeFailed"; reason: FailReason }
);

export type PhonePanelEvent =
  | AttemptEvent
  | { type: "chooseMethod"; phone: string; notice?: PanelNotice }
  | ({ type: "sent"; sent: SentCode; cooldownSec: number; nowMs: number } & Attempt)
  | ({ type: "limited"; window: LimitWindow; retryAfter: number; nowMs: number } & Attempt)
  | { type: "floodWait"; method: string; retryAfter: number; nowMs: number }
  | { type: "floodExpired"; nowMs: number }
  | { type: "methodsChanged"; methods: readonly string[] }
  | ({ type: "paymentRequired" } & Attempt)
  | { type: "paymentOpened" }
  | { type: "confirmed" }
  | { type: "restart"; notice?: PanelNotice }
  | { type: "resumed"; attempt: StateOf<"sent"> };

export const awaitsCall = (state: PhonePanelState): state is StateOf<"sent"> =>
  state.kind === "sent" && state.sent.codeType.type === "sentCodeTypeIncomingCall";

/**
 * Without a method to offer, the panel starts as disabled and may be opened later by
 * "methodsChanged".
 */
export const initialPanelState = (methods: readonly string[]): PhonePanelState => ({
  kind: firstMethod(methods) === null ? "disabled" : "enterPhone",
});

/**
 * The order of the methods does not count: "sms, incomingCall" and the reverse both give
 * "incomingCall,sms". The sort makes a copy, so the caller's list stays as it was.
 */
export const methodsSignature = (methods: readonly string[]) => methods.toSorted().join(",");

/** Returns the same state when nothing changes. A state that is built anew carries no flood mark. */
export function reducePanel(state: PhonePanelState, event: PhonePanelEvent): PhonePanelState {
  switch (event.type) {
    case "chooseMethod":
      return { kind: "chooseMethod", phone: event.phone, notice: event.notice };
    case "sent": {
      const { phone, method, sent, cooldownSec, nowMs } = event;
      // A timeout of 900 at nowMs 10 000 gives a deadline of 910 000.
      const deadlineMs = nowMs + sent.timeout * SECOND_MS;
      const resendAtMs = nowMs + cooldownSec * SECOND_MS;
      return { kind: "sent", phone, method, sent, deadlineMs, resendAtMs, attemptsLeft: null };
    }
    case "expired":
    case "codeRejected":
    case "codeFailed":
      return afterAttemptEvent(state, event);
    case "limited": {
      const { phone, method, window, retryAfter, nowMs } = event;
      return { kind: "limited", phone, method, window, retryAtMs: nowMs + retryAfter * SECOND_MS };
    }
    case "floodWait":
      return afterFloodWait(state, {
        method: event.method,
        untilMs: event.nowMs + event.retryAfter * SECOND_MS,
      });
    case "floodExpired":
      // The mark ends at its exact moment: with untilMs 5000 it is kept at 4999 and dropped at
      // 5000.
      return state.flood && state.flood.untilMs <= event.nowMs ? { ...state, flood: undefined } : state;
    case "methodsChanged":
      return afterMethodsChange(state, event.methods);
    case "paymentRequired":
      return { kind: "payment", phone: event.phone, method: event.method, awaiting: false };
    case "paymentOpened":
      // If the user has left the payment page before the browser opened, this changes nothing.
      return state.kind === "payment" ? { ...state, awaiting: true } : state;
    case "confirmed":
      return { kind: "done" };
    case "restart":
      return { kind: "enterPhone", notice: event.notice };
    case "resumed":
      // A code that is already on show wins over the kept one. Otherwise the very object of the
      // event is returned, not a copy, because resume() compares by identity to learn whether it
      // was taken.
      return state.kind === "sent" ? state : event.attempt;
  }
}

/** News of an earlier attempt is ignored. */
function afterAttemptEvent(state: PhonePanelState, event: AttemptEvent): PhonePanelState {
  // Both checks are needed: the panel may have moved on, or it may show a newer code with another
  // hash.
  if (state.kind !== "sent" || state.sent.authHash !== event.authHash) return state;
  // Even with no tries left the attempt stays "sent". Only "expired" or "codeFailed" ends it here.
  if (event.type === "codeRejected") return { ...state, attemptsLeft: event.attemptsLeft };
  const reason = event.type === "expired" ? "notConfirmed" : event.reason;
  return { kind: "failed", phone: state.phone, method: state.method, reason };
}

function afterFloodWait(state: PhonePanelState, flood: FloodMark): PhonePanelState {
  // A disabled panel has nothing to send, so it takes no mark.
  if (state.kind === "disabled") return state;
  // The server knows best when the same option may be used again, even if that is sooner than was thought.
  if (state.kind === "sent" && state.method === flood.method) return { ...state, resendAtMs: flood.untilMs };
  // Only one mark is held, so a newer one replaces that of another method.
  return { ...state, flood };
}

/** An attempt that is under way runs to its end. */
function afterMethodsChange(state: PhonePanelState, methods: readonly string[]): PhonePanelState {
  const hasMethod = firstMethod(methods) !== null;
  // The panel opens again at the number, since a disabled state remembers none.
  if (state.kind === "disabled") return hasMethod ? { kind: "enterPhone" } : state;
  const isBeforeSending =
    state.kind === "enterPhone" || state.kind === "chooseMethod" || state.kind === "payment";
  // The kinds "sent", "failed", "limited" and "done" outlive the loss of the last method.
  return isBeforeSending && !hasMethod ? { kind: "disabled" } : state;
}
