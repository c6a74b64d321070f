import { now } from "../../platform/clock";

export function parseIsoTime(text: string | null | undefined): number | undefined {
  const time = Date.parse(text ?? "");
  return Number.isFinite(time) ? time : undefined;
}

/** A mute that has already ended is no mute. */
export function parseMuteUntil(text: string | null | undefined): number | undefined {
  const until = parseIsoTime(text);
  return until !== undefined && until > now() ? until : undefined;
}

export function parsePinnedAt(text: string | null | undefined): number | undefined {
  return parseIsoTime(text);
}
