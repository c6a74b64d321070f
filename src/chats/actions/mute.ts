/*
 * Turns a menu option into the moment when a mute ends, and such a moment back into the text that
 * a chat shows. A mute is held only as that end, in milliseconds, and "forever" is a far moment
 * like any other. Each function that depends on the time takes `now` as a last argument, and the
 * text functions hand it on, so that one line is judged and formatted by the same moment.
 */
import { formatUntil } from "../../foundation/format/dates";
import { t } from "../../foundation/i18n/translate";
import { now as currentTime } from "../../platform/clock";

/** In the order of every menu. */
export const MUTE_OPTIONS = ["hour", "eightHours", "twoDays", "forever"] as const;

export type MuteOption = (typeof MUTE_OPTIONS)[number];

/** 1 January 2100: the server knows only mutes that end. */
export const MUTE_FOREVER_MS = 4_102_444_800_000;

const HOUR_MS = 3_600_000;
/**
 * "forever" is left out, because its end is a fixed moment and not a distance from now.
 */
const DURATION_MS = new Map([
  ["hour", HOUR_MS],
  ["eightHours", 8 * HOUR_MS],
  ["twoDays", 48 * HOUR_MS],
]);
/** An end that comes back a little short of ours still means "forever". */
const READS_AS_FOREVER_MS = MUTE_FOREVER_MS - 365 * 24 * HOUR_MS;

export function isMuted(muteUntil: number | undefined, now = currentTime()): boolean {
  // Strictly later: a mute that ends at `now` is over.
  return muteUntil !== undefined && muteUntil > now;
}

/**
 * A known option surely gives a number; a plain string may match none and give undefined.
 */
export function muteUntilFor(option: MuteOption, now?: number): number;
export function muteUntilFor(option: string, now?: number): number | undefined;
export function muteUntilFor(option: string, now = currentTime()): number | undefined {
  if (option === "forever") return MUTE_FOREVER_MS;
  const duration = DURATION_MS.get(option);
  // An unknown option passes its undefined through. "hour" at 12:00 gives 13:00.
  return duration && now + duration;
}

export function muteOptionLabel(option: MuteOption): string {
  return t(`chats.mute.${option}`);
}

export function muteStatusLine(muteUntil: number | undefined, now = currentTime()): string | null {
  if (muteUntil === undefined || !isMuted(muteUntil, now)) return null;
  if (muteUntil >= READS_AS_FOREVER_MS) return t("chats.mute.statusForever");
  return t("chats.mute.statusUntil", { until: formatUntil(muteUntil, now) });
}

export function withMuteLine(subtitle: string, muteUntil: number | undefined, now = currentTime()): string {
  const line = muteStatusLine(muteUntil, now);
  return line ? `${subtitle} · ${line}` : subtitle;
}
