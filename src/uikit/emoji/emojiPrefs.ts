import { isString } from "../../content/envelope/members";
import { isRecord, parseJson } from "../../foundation/json";
import type { EmojiItem } from "./emojiCatalogue";

export interface EmojiPrefs {
  /** Newest first, each with the tone that it was picked in. */
  recent: string[];
  /** The glyph last chosen for each base glyph. */
  tones: Record<string, string>;
}

/** Four rows of the panel. */
const MAX_RECENT = 32;

export function pushRecent(list: readonly string[], emoji: string, max = MAX_RECENT): string[] {
  return [emoji, ...list.filter((other) => other !== emoji)].slice(0, max);
}

export function parseRecent(raw: string | null | undefined): string[] {
  const stored = parseJson(raw);
  return Array.isArray(stored) ? stored.filter(isString) : [];
}

export function parseTones(raw: string | null | undefined): Record<string, string> {
  const stored = parseJson(raw);
  const entries = isRecord(stored) ? Object.entries(stored) : [];
  return Object.fromEntries(entries.flatMap(([base, toned]) => (isString(toned) ? [[base, toned]] : [])));
}

/** What was picked while the stored prefs were being read goes on top of them. */
export function mergeLoadedPrefs(
  current: EmojiPrefs,
  stored: { recent?: string | null; tones?: string | null },
): EmojiPrefs {
  return {
    recent: [...new Set([...current.recent, ...parseRecent(stored.recent)])].slice(0, MAX_RECENT),
    tones: { ...parseTones(stored.tones), ...current.tones },
  };
}

export function pickEmoji({ recent, tones }: EmojiPrefs, emoji: string, base?: string) {
  const prefs: EmojiPrefs = {
    recent: pushRecent(recent, emoji),
    tones: base ? { ...tones, [base]: emoji } : tones,
  };
  return { prefs, tonesChanged: Boolean(base) };
}

export function shownEmoji(item: EmojiItem, tones: EmojiPrefs["tones"]): string {
  return (item.tones && tones[item.emoji]) ?? item.emoji;
}
