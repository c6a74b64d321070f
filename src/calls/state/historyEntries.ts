import { isRecord, parseJson } from "../../foundation/json";

export const CALL_HISTORY_MAX = 64;

/** A call that was left ringing longer ago than this is no news any more. */
const BECAME_MISSED_WINDOW_MS = 600_000;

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
  answeredAt?: number;
  endedAt?: number;
  durationSec?: number;
}

export type RingingCall = Pick<
  CallHistoryEntry,
  "callId" | "peerUserId" | "peerDisplayName" | "peerAvatarId" | "direction" | "video"
> & { startedAt?: number };

/** The newest comes first. */
export type CallEntries = readonly CallHistoryEntry[];

export const findEntry = (entries: CallEntries, callId: string) =>
  entries.find((entry) => entry.callId === callId);

/** Anything but a list reads as an empty history. */
export function parseEntries(text: string | null): CallEntries {
  const stored = parseJson(text);
  return Array.isArray(stored) ? stored.filter(isEntry) : [];
}

/** Only this module writes the list, so a record with an id is trusted for the rest. */
function isEntry(value: unknown): value is CallHistoryEntry {
  return isRecord(value) && typeof value.callId === "string";
}

/** A settled call never rings again. */
export function withRinging(entries: CallEntries, call: RingingCall, at: number): CallEntries {
  const old = findEntry(entries, call.callId);
  if (old && old.status !== "ringing") return entries;
  const entry: CallHistoryEntry = {
    ...call,
    peerAvatarId: call.peerAvatarId ?? old?.peerAvatarId,
    video: call.video ?? old?.video,
    status: "ringing",
    startedAt: old?.startedAt ?? call.startedAt ?? at,
  };
  return [entry, ...entries.filter((other) => other !== old)].slice(0, CALL_HISTORY_MAX);
}

export const withAnswered = (entries: CallEntries, callId: string, at: number) =>
  amend(entries, callId, ({ status }) => status === "ringing" && { status: "answered", answeredAt: at });

export const withFinal = (entries: CallEntries, callId: string, status: FinalCallStatus, at: number) =>
  amend(entries, callId, (entry) => !wasAnswered(entry) && { status, endedAt: at });

export const withTalkEnded = (entries: CallEntries, callId: string, at: number) =>
  amend(entries, callId, ({ status, answeredAt, durationSec }) => {
    if (status !== "answered" || durationSec !== undefined) return false;
    if (answeredAt === undefined) return { endedAt: at };
    return { endedAt: at, durationSec: Math.max(0, Math.floor((at - answeredAt) / 1000)) };
  });

export const withRingingAgain = (entries: CallEntries, callId: string) =>
  amend(entries, callId, ({ status }) => status === "missed" && { status: "ringing", endedAt: undefined });

function wasAnswered({ status, durationSec, answeredAt, endedAt }: CallHistoryEntry): boolean {
  return (
    status === "answered" || durationSec !== undefined || (answeredAt !== undefined && endedAt !== undefined)
  );
}

function amend(
  entries: CallEntries,
  callId: string,
  changesTo: (entry: CallHistoryEntry) => Partial<CallHistoryEntry> | false,
): CallEntries {
  const entry = findEntry(entries, callId);
  const changes = entry && changesTo(entry);
  return changes ? entries.map((other) => (other === entry ? { ...entry, ...changes } : other)) : entries;
}

/** Closes a call that an earlier run of the app left open. How long it was talked cannot be known. */
export function repairDangling(entry: CallHistoryEntry, loadedAt: number): CallHistoryEntry {
  const endedAt = entry.endedAt ?? loadedAt;
  if (entry.status === "ringing") {
    return { ...entry, status: entry.direction === "incoming" ? "missed" : "cancelled", endedAt };
  }
  return entry.status === "answered" && entry.endedAt === undefined ? { ...entry, endedAt } : entry;
}

export const rangRecently = (entry: CallHistoryEntry, at: number) =>
  at - entry.startedAt <= BECAME_MISSED_WINDOW_MS;

/** Outgoing calls that nobody took count too. */
export function countUnseenMissed(entries: CallEntries, seenAt: number): number {
  return entries.filter((entry) => entry.status === "missed" && (entry.endedAt ?? entry.startedAt) > seenAt)
    .length;
}
