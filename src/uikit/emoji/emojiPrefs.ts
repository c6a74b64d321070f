import { isString } from "../../content/envelope/members";
import { isRecord } from "../../foundation/json";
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

export function parseRecent(stored: unknown): string[] {
  return Array.isArray(stored) ? stored.filter(isString) : [];
}

export function parseTones(stored: unknown): Record<string, string> {
  const entries = isRecord(stored) ? Object.entries(stored) : [];
  return Object.fromEntries(entries.flatMap(([base, toned]) => (isString(toned) ? [[base, toned]] : [])));
}

export function shownEmoji(item: EmojiItem, tones: EmojiPrefs["tones"]): string {
  return (item.tones && tones[item.emoji]) ?? item.emoji;
}
