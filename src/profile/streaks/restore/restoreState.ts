// One request id goes through the first request, the payment and every retry, so that the server knows them for
// one restore.

import { ApiErrorCode } from "../../../foundation/errors/apiError";
import type { StreakKind } from "../../../uikit/streaks/streakView";

export type StreakRestoreState =
  | { step: "idle" }
  | { step: "restoring"; randomId: string }
  | { step: "payment"; randomId: string; opened: boolean }
  | { step: "restored" }
  /** The cabinet was opened, but there is nothing left to restore. If the user has paid, that stays as a credit. */
  | { step: "paymentSaved"; code?: string }
  | { step: "failed"; randomId: string; code?: string };

export const NOT_STARTED: StreakRestoreState = { step: "idle" };

export type StreakRestoreEvent =
  | { type: "start"; randomId: string }
  | { type: "restored" | "paymentRequired" | "paymentOpened" }
  | { type: "streakKind"; kind: StreakKind }
  | { type: "failed"; code?: string };

/** After these the same request would only be refused again. */
export const FINAL_RESTORE_CODES: readonly string[] = [
  ApiErrorCode.StreakNotRestorable,
  ApiErrorCode.StreaksDisabled,
  ApiErrorCode.StreakRestoreUnavailable,
  ApiErrorCode.PaymentMethodUnavailable,
  ApiErrorCode.ChatNotParticipant,
  ApiErrorCode.ChatNotFound,
  ApiErrorCode.InputInvalid,
];

export const isFinalCode = (code: string | undefined) =>
  code !== undefined && FINAL_RESTORE_CODES.includes(code);

export const streakRestoreRandomId = (state: StreakRestoreState) =>
  "randomId" in state ? state.randomId : null;

export const awaitsPayment = (state: StreakRestoreState) => state.step === "payment" && state.opened;

function started(state: StreakRestoreState, freshId: string): StreakRestoreState {
  if (state.step === "idle") return { step: "restoring", randomId: freshId };
  if (state.step !== "failed") return state;
  return { step: "restoring", randomId: isFinalCode(state.code) ? freshId : state.randomId };
}

/** A streak that lives needs no reason why it could not be restored, and one that breaks anew can be restored anew. */
function afterKind(state: StreakRestoreState, kind: StreakKind): StreakRestoreState {
  const isUnderWay = streakRestoreRandomId(state) !== null;
  if (kind === "broken") return isUnderWay ? state : NOT_STARTED;
  if (state.step === "paymentSaved" || awaitsPayment(state)) return { step: "paymentSaved" };
  return isUnderWay ? NOT_STARTED : state;
}

export function streakRestoreReducer(
  state: StreakRestoreState,
  event: StreakRestoreEvent,
): StreakRestoreState {
  if (event.type === "restored") return { step: "restored" };
  if (event.type === "start") return started(state, event.randomId);
  if (event.type === "streakKind") return afterKind(state, event.kind);
  const randomId = streakRestoreRandomId(state);
  if (randomId === null) return state;

  const opened = awaitsPayment(state);
  switch (event.type) {
    case "paymentRequired":
      return { step: "payment", randomId, opened };
    case "paymentOpened":
      return state.step === "payment" ? { ...state, opened: true } : state;
    case "failed": {
      const { code } = event;
      return opened && isFinalCode(code)
        ? { step: "paymentSaved", code }
        : { step: "failed", randomId, code };
    }
  }
}
