// To prove a number one leaves the app, for the dialler or for a message with a code, and may come back to an app that
// has started anew. So an attempt is kept until it ends or its time is up.

import { isRecord, parseJson } from "../../../foundation/json";
import { now } from "../../../platform/clock";
import { getAccountItem, removeAccountItem, setAccountItem } from "../../../session/account/accountScope";
import type { PhonePanelState, StateOf } from "./panelState";

/** Whoever has called in time may look at the app only later, and the call still counts. */
const CALL_COUNTS_FOR_MS = 60 * 60_000;

export function keepAttempt(state: PhonePanelState): Promise<void> {
  return state.kind === "sent"
    ? setAccountItem("phoneAttempt", JSON.stringify(state))
    : removeAccountItem("phoneAttempt");
}

export async function readKeptAttempt(): Promise<StateOf<"sent"> | undefined> {
  const stored = parseJson(await getAccountItem("phoneAttempt"));
  return isAttempt(stored) && lastUseOf(stored) > now() ? stored : undefined;
}

function lastUseOf({ deadlineMs, sent }: StateOf<"sent">): number {
  return sent.codeType.type === "sentCodeTypeIncomingCall" ? deadlineMs + CALL_COUNTS_FOR_MS : deadlineMs;
}

const isAttempt = (stored: unknown): stored is StateOf<"sent"> => isRecord(stored) && stored.kind === "sent";
