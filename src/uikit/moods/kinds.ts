import { type ByPalette, useVariant } from "../../foundation/theme/variants";
import { MOOD_KIND_CODES } from "../../wire/moods";

export const MOOD_KIND_CUSTOM = "custom";

export type MoodKindCode = (typeof MOOD_KIND_CODES)[number];

export interface MoodKind {
  code: MoodKindCode;
  /** The key of its colour in `MOOD_COLORS`. */
  color: MoodKindCode;
  labelKey: `mood.kind.${MoodKindCode}.label`;
  /** A line that describes the pose to take. */
  hintKey: `mood.kind.${MoodKindCode}.hint`;
  /** Whether it has an illustration. The user's own pose has none. */
  sticker: boolean;
}

/** In the order of the kind picker. */
export const MOOD_KINDS: readonly MoodKind[] = MOOD_KIND_CODES.map((code) => ({
  code,
  color: code,
  labelKey: `mood.kind.${code}.label`,
  hintKey: `mood.kind.${code}.hint`,
  sticker: code !== MOOD_KIND_CUSTOM,
}));

const COLORS: Readonly<Record<MoodKindCode, string>> = {
  wink: "#F0B44A",
  smile: "#7BC862",
  angry: "#E24B4A",
  cry: "#5AA7E0",
  kiss: "#EE7AAE",
  surprised: "#D85A30",
  cute: "#5DCAA5",
  sleepy: "#7F77DD",
  laugh: "#EF9F27",
  custom: "#8E9AAF",
};

export const MOOD_COLORS: ByPalette<typeof COLORS> = { zuna: COLORS, console: COLORS };

export const MOOD_ACTIVATE_HOURS: readonly number[] = [4, 8, 24, 48];

export function moodKindOf(code: string | null | undefined): MoodKind | null {
  return MOOD_KINDS.find((kind) => kind.code === code) ?? null;
}

/** Null for a kind that this version does not know. */
export function useMoodColor(code: string | null | undefined): string | null {
  const colors = useVariant(MOOD_COLORS);
  const kind = moodKindOf(code);
  return kind && colors[kind.color];
}

/** For how long a mood may be switched on under the server's limit. */
export function moodActivateHours(maxHours: number): number[] {
  return MOOD_ACTIVATE_HOURS.filter((hours) => hours <= maxHours);
}
