import { t } from "../i18n/translate";
import { twoDigits } from "./twoDigits";

/** "59 s", "2 min" */
export function formatCallDuration(seconds: number): string {
  const whole = lengthOrZero(Math.floor(seconds));
  return whole < 60
    ? t("time.durationSeconds", { n: whole })
    : t("time.durationMinutes", { n: Math.floor(whole / 60) });
}

/** "1:05". Rounded up, so that it reads 0:00 only when the time is over. */
export function formatCountdown(seconds: number): string {
  const whole = lengthOrZero(Math.ceil(seconds));
  return `${Math.floor(whole / 60)}:${twoDigits(whole % 60)}`;
}

/** "01:05", "61:00" */
export function formatMediaDuration(ms: number): string {
  const whole = lengthOrZero(Math.round(ms / 1000));
  return `${twoDigits(Math.floor(whole / 60))}:${twoDigits(whole % 60)}`;
}

/** "1 h 5 min", "5 min 3 sec", "3 sec" */
export function formatMediaLength(ms: number): string {
  const whole = lengthOrZero(Math.round(ms / 1000));
  const [hours, minutes, seconds] = [Math.floor(whole / 3600), Math.floor(whole / 60) % 60, whole % 60];
  const hoursText = t("time.lengthHours", { n: hours });
  const minutesText = t("time.lengthMinutes", { n: minutes });
  const secondsText = t("time.lengthSeconds", { n: seconds });
  if (hours > 0) return minutes > 0 ? `${hoursText} ${minutesText}` : hoursText;
  if (minutes > 0) return seconds > 0 ? `${minutesText} ${secondsText}` : minutesText;
  return secondsText;
}

/** A player that has not read its file yet reports NaN or Infinity. */
function lengthOrZero(seconds: number): number {
  return Number.isFinite(seconds) ? Math.max(0, seconds) : 0;
}
