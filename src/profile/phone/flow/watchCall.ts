/*
 * Polls the server about one call attempt and passes the outcome to the flow. A repeating timer
 * and a single timer at the deadline share one check, and two flags keep the checks from
 * overlapping and from reporting after a stop. A confirmation finishes the flow, an expiry is
 * dispatched, and a final error goes to the flow's failure handling.
 */
import { stopAll } from "../../../foundation/async/stop";
import { ApiErrorCode, getErrorCode } from "../../../foundation/errors/apiError";
import { now, setRepeating, setTimer } from "../../../platform/clock";
import { verificationApi } from "../verificationApi";
import type { StateOf } from "./panelState";
import type { PhoneFlow } from "./phoneFlow";

const POLL_EVERY_MS = 2500;

const FINAL_CODES: readonly (string | undefined)[] = [
  ApiErrorCode.PhoneVerificationDisabled,
  ApiErrorCode.AuthHashInvalid,
  ApiErrorCode.PhoneOccupied,
];

/** Asks whether the awaited call has come, until the returned function is called. */
export function watchCall(flow: PhoneFlow, attempt: StateOf<"sent">): () => void {
  const { authHash } = attempt.sent;
  let isLive = true;
  let isAsking = false;

  async function check(): Promise<void> {
    // A slow answer makes the next ticks skip, so requests do not pile up.
    if (!isLive || isAsking) return;
    isAsking = true;
    try {
      const { data: status } = await verificationApi.getStatus(authHash);
      // The server has replaced the session by now, so a confirmation is taken even after the page was left.
      if (status.type === "phoneStatusConfirmed") await flow.finish(status);
      // The hash goes along to tell which attempt expired.
      if (status.type === "phoneStatusExpired" && isLive) flow.dispatch({ type: "expired", authHash });
    } catch (error) {
      if (isLive && FINAL_CODES.includes(getErrorCode(error))) {
        // The timers run on until the caller stops them, but each later check now returns at once.
        isLive = false;
        flow.handleSendFailure(error, attempt);
      } else {
        // Other errors are only logged, and the next tick asks again.
        console.warn("[phone] account.getConfirmPhoneStatus не удался:", error);
      }
    }
    isAsking = false;
  }

  // With a deadline 6000 ms away the checks fall at 2500, 5000, 6000 and 7500 ms. A deadline
  // already past gives a delay of 0.
  const stopTimers = stopAll([
    setRepeating(() => void check(), POLL_EVERY_MS),
    setTimer(() => void check(), Math.max(0, attempt.deadlineMs - now())),
  ]);
  return () => {
    isLive = false;
    stopTimers();
  };
}
