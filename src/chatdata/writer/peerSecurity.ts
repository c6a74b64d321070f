import { calendarDaysBetween, formatCallTime, formatDayTime } from "../../foundation/format/dates";
import { t } from "../../foundation/i18n/translate";
import { now } from "../../platform/clock";
import { SIGN_IN_LIFE_MS } from "../../wire/constants";
import type { SuspiciousWindow, TimeSpan } from "../model/bookkeeping";
import { parseIsoTime } from "../model/serverTimes";

/** A device that was off still gets the messages of that time for so long. */
export const SUSPICIOUS_WINDOW_TTL_MS = SIGN_IN_LIFE_MS;

/** An older change of number is shown as an ordinary one, whether it was confirmed or not. */
export const UNCONFIRMED_NOTICE_MS = 7 * 24 * 60 * 60 * 1000;

/** The server's notice that a user changed their number or lost their account for a while. Times are ISO 8601. */
export interface PeerSecurityEvent {
  userId: string;
  /** Anything but "accountCompromised" is a change of number. */
  event: string;
  /** "unconfirmed", "confirmed" or "compromised". */
  level: string;
  at: string;
  from?: string | null;
  to?: string | null;
}

export function suspiciousWindow(event: PeerSecurityEvent): TimeSpan | null {
  if (event.event !== "accountCompromised") return null;
  const from = parseIsoTime(event.from);
  const to = parseIsoTime(event.to);
  return from !== undefined && to !== undefined && from <= to ? { from, to } : null;
}

export function inSuspiciousWindow(
  windows: readonly SuspiciousWindow[],
  senderId: string,
  sentAt: number,
): boolean {
  return windows.some(
    (window) => window.senderId === senderId && window.from <= sentAt && sentAt <= window.to,
  );
}

/** The same notice always gives the same id, so that a conversation stores its line only once. */
export function peerSecurityLineId({ userId, event, at }: PeerSecurityEvent): string {
  return `peer-security:${userId}:${event}:${at}`;
}

export function peerSecurityText(event: PeerSecurityEvent, name?: string | null): string {
  if (event.event === "accountCompromised" || event.level === "compromised") {
    return t("peerSecurity.compromised", {
      name: name || t("peerSecurity.someone"),
      ...spanLabels(suspiciousWindow(event)),
    });
  }
  const key =
    event.level === "unconfirmed" ? "peerSecurity.phoneChangedUnconfirmed" : "peerSecurity.phoneChanged";
  return t(key, { name: name || t("chats.unknownMember") });
}

export function unconfirmedNoticeActive(event: PeerSecurityEvent, time = now()): boolean {
  const at = parseIsoTime(event.at);
  return event.level === "unconfirmed" && at !== undefined && time - at < UNCONFIRMED_NOTICE_MS;
}

function spanLabels(span: TimeSpan | null): { from: string; to: string } {
  if (!span) return { from: "…", to: "…" };
  const isOneDay = calendarDaysBetween(span.from, span.to) === 0;
  return { from: formatDayTime(span.from), to: isOneDay ? formatCallTime(span.to) : formatDayTime(span.to) };
}
