import { now } from "../../platform/clock";
import { serverClock } from "../../session/serverClock";

export function parseIsoTime(text: string | null | undefined): number | undefined {
  const time = Date.parse(text ?? "");
  return Number.isFinite(time) ? time : undefined;
}

/** By this phone's clock. A mute that has already ended is no mute. */
export function parseMuteUntil(text: string | null | undefined): number | undefined {
  const until = serverClock.toPhoneTime(text);
  return until > now() ? until : undefined;
}

export function parsePinnedAt(text: string | null | undefined): number | undefined {
  return parseIsoTime(text);
}
