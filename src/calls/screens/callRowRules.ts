/*
 * Turns the outcome of a history entry into the words and the tone of its row. The subtitle builds
 * on the status text and adds a duration to answered calls that have one.
 */
import { formatCallDuration } from "../../foundation/format/durations";
import { t } from "../../foundation/i18n/translate";
import type { CallHistoryEntry } from "../state/historyEntries";

type Outcome = Pick<CallHistoryEntry, "status" | "direction" | "durationSec">;

/**
 * Direction matters only for an answered call. What is neither answered, missed, rejected nor
 * cancelled reads as ringing.
 */
export function callStatusText({ status, direction }: Outcome): string {
  if (status === "answered") return t(direction === "incoming" ? "calls.incoming" : "calls.outgoing");
  if (status === "missed") return t("calls.missed");
  if (status === "rejected") return t("calls.rejected");
  return t(status === "cancelled" ? "calls.cancelled" : "calls.ringing");
}

/**
 * An answered incoming call of 75 seconds reads "Входящий · 1 мин". A duration of 0 is still
 * shown, since only undefined leaves it out.
 */
export function callSubtitle(entry: Outcome): string {
  const { status, durationSec } = entry;
  if (status !== "answered" || durationSec === undefined) return callStatusText(entry);
  return `${callStatusText(entry)} · ${formatCallDuration(durationSec)}`;
}

/**
 * Missed outranks the direction.
 */
export function callArrowTone({ status, direction }: Outcome): "missed" | "outgoing" | "incoming" {
  return status === "missed" ? "missed" : direction;
}
