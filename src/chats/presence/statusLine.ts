/*
 * Words a presence status for display. An offline status carries a time, which is put on the
 * phone's clock and then shown as just now, as minutes, or as a moment; the vaguer statuses have
 * fixed texts.
 */
import type { PresenceStatus } from "../../chatdata/directory/presenceStore";
import { unknownVariant } from "../../foundation/errors/unknownVariant";
import { formatSeenAt } from "../../foundation/format/dates";
import { t } from "../../foundation/i18n/translate";
import { now as currentTime } from "../../platform/clock";
import { serverClock } from "../../session/serverClock";

const MINUTE_MS = 60_000;

export function isOnline(status: PresenceStatus | undefined): boolean {
  return status?.type === "userStatusOnline";
}

export function statusLine(status: PresenceStatus | undefined, now = currentTime()): string | undefined {
  if (!status) return undefined;
  switch (status.type) {
    case "userStatusOnline":
      return t("presence.online");
    case "userStatusOffline":
      return lastSeenLine(serverClock.toPhoneTime(status.wasOnline), now);
    case "userStatusRecently":
      return t("presence.recently");
    case "userStatusLastWeek":
      return t("presence.lastWeek");
    case "userStatusLastMonth":
      return t("presence.lastMonth");
    case "userStatusEmpty":
      return t("presence.longAgo");
    default:
      return unknownVariant(status, "presence.status", undefined);
  }
}

function lastSeenLine(wasOnline: number, now: number): string | undefined {
  // NaN fails both comparisons below, so without this check an unreadable time would reach
  // `formatSeenAt`.
  if (Number.isNaN(wasOnline)) return undefined;
  // Rounded down: 59 seconds give 0, 60 give 1, and 3600 give 60, which is past the minutes. A
  // time 90 seconds ahead gives -2 and reads as just now.
  const minutes = Math.floor((now - wasOnline) / MINUTE_MS);
  if (minutes < 1) return t("presence.justNow");
  if (minutes < 60) return t("presence.minutesAgo", { n: minutes });
  return t("presence.seenAt", { when: formatSeenAt(wasOnline, now) });
}

/**
 * Whatever is not "nobody", a missing value included, reads as contacts.
 */
export function lastSeenPrivacyLabel(value: string | undefined): string {
  return value === "nobody" ? t("settings.lastSeen.nobody") : t("settings.lastSeen.contacts");
}
