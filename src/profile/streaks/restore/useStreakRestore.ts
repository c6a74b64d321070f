/*
 * Runs the restore of one streak: the request, the payment in the cabinet and the repeat once a
 * payment may have come in. The reducer holds the step and the request id, while a ref keeps two
 * requests from running at once. While a payment is awaited, every possible payment signal calls
 * restore again, and a change in the kind of streak is passed to the reducer as well.
 */
import { useEffect, useReducer, useRef, useState } from "react";
import { newRandomId } from "../../../calls/api/randomId";
import { chatActions } from "../../../chats/actions/chatActions";
import { alertError } from "../../../foundation/errors/alertFailure";
import { getErrorCode } from "../../../foundation/errors/apiError";
import { t } from "../../../foundation/i18n/translate";
import { useLatest } from "../../../foundation/useLatest";
import type { StreakKind } from "../../../uikit/streaks/streakView";
import { STREAK_RESTORE_PRODUCT } from "../../../wire/payments";
import { onPossiblePayment } from "../../payments/onPossiblePayment";
import { openCabinetFor } from "../../payments/openCabinet";
import {
  awaitsPayment,
  NOT_STARTED,
  type StreakRestoreEvent,
  streakRestoreRandomId,
  streakRestoreReducer,
} from "./restoreState";

/**
 * Never rejects: an error becomes a failed event, so the caller can dispatch the outcome in either
 * case.
 */
async function requestRestore(conversationId: string, randomId: string): Promise<StreakRestoreEvent> {
  try {
    return { type: (await chatActions.restoreStreak(conversationId, randomId)).kind };
  } catch (error) {
    return { type: "failed", code: getErrorCode(error) };
  }
}

export function useStreakRestore(conversationId: string, kind: StreakKind = "broken") {
  const [state, dispatch] = useReducer(streakRestoreReducer, NOT_STARTED);
  const [busy, setBusy] = useState(false);
  const latest = useLatest(state);
  // A ref and not state, because a second call must see the running request before the next
  // render.
  const running = useRef<{ again: boolean }>(undefined);

  async function restore(): Promise<void> {
    if (running.current) {
      // The request under way may have been judged just before the payment came in.
      running.current.again = awaitsPayment(latest.current);
      return;
    }
    const start = { type: "start", randomId: newRandomId() } as const;
    // The reducer is run ahead to learn which id the request will use: a fresh one from idle, the
    // kept one while paying or after a failure that can be retried. A finished step has no id, so
    // nothing is sent.
    const randomId = streakRestoreRandomId(streakRestoreReducer(latest.current, start));
    if (randomId === null) return;

    const run = { again: false };
    running.current = run;
    dispatch(start);
    setBusy(true);
    const outcome = await requestRestore(conversationId, randomId);
    dispatch(outcome);
    // This must be cleared before the repeat below, or restore would take the old run for a live
    // one and return.
    running.current = undefined;
    setBusy(false);
    if (outcome.type === "paymentRequired" && run.again) await restore();
  }

  // Opening the cabinet does not restore anything. It moves the step to an opened payment, which
  // starts the wait for signals.
  async function pay(): Promise<void> {
    if (streakRestoreRandomId(latest.current) === null) return;
    setBusy(true);
    try {
      await openCabinetFor(STREAK_RESTORE_PRODUCT);
      dispatch({ type: "paymentOpened" });
    } catch (error) {
      const code = getErrorCode(error);
      // An error with a code becomes part of the state and is shown in the block. One without a
      // code only raises an alert, so the pay button remains.
      if (code) dispatch({ type: "failed", code });
      else alertError(t("streak.restore.openFailed"));
    }
    setBusy(false);
  }

  useEffect(() => dispatch({ type: "streakKind", kind }), [kind]);

  const isWaiting = awaitsPayment(state);
  // The subscription calls the newest restore through this ref, so it need not be renewed on every
  // render.
  const latestRestore = useLatest(restore);
  useEffect(() => {
    if (isWaiting) return onPossiblePayment(STREAK_RESTORE_PRODUCT, () => void latestRestore.current());
  }, [isWaiting, latestRestore]);

  return { state, busy, restore, pay };
}
