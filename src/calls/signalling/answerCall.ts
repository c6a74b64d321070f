/*
 * Carries out the acceptance of an incoming call and reports how it went. The steps run in order:
 * permissions, the ongoing call, then the request to the server. Each outcome becomes one event
 * for the state machine, failures included.
 */
import { getErrorCode } from "../../foundation/errors/apiError";
import { t } from "../../foundation/i18n/translate";
import { ApiErrorCode } from "../../wire/errors";
import { phoneApi } from "../api/phoneApi";
import { warnRequestFailed } from "../api/warnRequestFailed";
import { ensureCallPermissions } from "../oneToOne/callPermissions";
import { beginOngoingCall, releaseOngoingCallIfIdle } from "../oneToOne/ongoingCall";
import type { IncomingCallRecord } from "../state/callStore";
import type { CallEvent, Report } from "./machine";

/** Accepts a call. After a refused permission, which the user has been told of, it goes on ringing. */
export async function answerCall(call: IncomingCallRecord, report: Report): Promise<void> {
  // The release comes after the report, so that its check for an idle state follows the outcome.
  // It runs after failures too, because answer turns them into events.
  report(await answer(call));
  releaseOngoingCallIfIdle();
}

async function answer({ callId, callerName, video }: IncomingCallRecord): Promise<CallEvent> {
  try {
    // Asked before the ongoing call begins, so a refusal has nothing to undo.
    if (!(await ensureCallPermissions(video))) return { type: "notEntered", callId, because: "noPermission" };
    const peerName = callerName || t("call.noName");
    beginOngoingCall(peerName, video);
    const call = await phoneApi.acceptCall(callId);
    if (call.type === "phoneCall") return { type: "entered", call, peerName };
    // Thrown to the catch below, so an unexpected answer is logged and reported like a failed
    // request.
    throw new Error(`acceptCall вернул ${call.type} вместо phoneCall`);
  } catch (error) {
    warnRequestFailed(`[call] не удалось принять звонок ${callId}:`, error);
    return { type: "notEntered", callId, because: reasonOf(error) };
  }
}

/**
 * Tells a call taken already from one that is over. Any other error counts as a failure.
 */
function reasonOf(error: unknown) {
  const code = getErrorCode(error);
  if (code === ApiErrorCode.CallAlreadyAccepted) return "taken";
  return code === ApiErrorCode.CallAlreadyDiscarded ? "over" : "failure";
}
