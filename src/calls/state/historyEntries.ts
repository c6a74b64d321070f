import { isRecord, parseJson } from "../../foundation/json";

export const CALL_HISTORY_MAX = 64;

export type FinalCallStatus = "missed" | "rejected" | "cancelled";

export interface CallHistoryEntry {
  callId: string;
  /** Empty when a push named no caller. */
  peerUserId: string;
  peerDisplayName: string;
  peerAvatarId?: string;
  direction: "incoming" | "outgoing";
  video?: boolean;
  status: "ringing" | "answered" | FinalCallStatus;
  startedAt: number;
  /** A call that rings or was missed has it when the user has accepted here. */
  answeredAt?: number;
  endedAt?: number;
  /** Only the device that was in the call knows it. */
  durationSec?: number;
  /** This device heard of the call only after it had stopped ringing. */
  heardLate?: true;
}

/** The newest comes first. */
export type CallEntries = readonly CallHistoryEntry[];

export const findEntry = (entries: CallEntries, callId: string) =>
  entries.find((entry) => entry.callId === callId);

/** Anything but a list reads as an empty history. */
export function parseEntries(text: string | null): CallEntries {
  const stored = parseJson(text);
  return Array.isArray(stored) ? stored.filter(isEntry).slice(0, CALL_HISTORY_MAX) : [];
}

/** Only the app writes the list, so a record with an id is trusted for the rest. */
function isEntry(value: unknown): value is CallHistoryEntry {
  return isRecord(value) && typeof value.callId === "string";
}

export function putInOrder(entries: CallEntries, entry: CallHistoryEntry): CallEntries {
  const others = entries.filter(({ callId }) => callId !== entry.callId);
  const newer = others.filter(({ startedAt }) => startedAt > entry.startedAt);
  return [...newer, entry, ...others.filter((other) => !newer.includes(other))].slice(0, CALL_HISTORY_MAX);
}

export function amend(entries: CallEntries, callId: string, changes: Partial<CallHistoryEntry>): CallEntries {
  if (!findEntry(entries, callId)) return entries;
  return entries.map((entry) => (entry.callId === callId ? { ...entry, ...changes } : entry));
}

/** Outgoing calls that nobody took count too. */
export function countUnseenMissed(entries: CallEntries, seenAt: number): number {
  return entries.filter((entry) => entry.status === "missed" && (entry.endedAt ?? entry.startedAt) > seenAt)
    .length;
}
