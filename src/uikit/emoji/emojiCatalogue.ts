/*
 * Loads the emoji groups, drops what an Android device says it cannot draw, and puts the recent
 * picks in front for the panel. The filter needs one answer for the whole catalogue, so the groups
 * are flattened into a list of glyphs, checked together and then reduced.
 */
import { os } from "../../platform/device";
import { EmojiSupport } from "../../platform/emojiSupport";

export interface EmojiItem {
  /** Without a skin tone. */
  emoji: string;
  /**
   * Absent when the emoji has no tones or the device cannot draw them all.
   */
  tones?: string[];
}

export interface EmojiGroup {
  id: string;
  items: EmojiItem[];
}

/** Fetches the data, which is no part of the app's first download. */
export async function emojiGroups(): Promise<EmojiGroup[]> {
  const { default: groups } = await import("virtual:emoji/groups");
  return groups.map(({ id, emoji }) => ({
    id,
    items: emoji.map((entry) =>
      typeof entry === "string" ? { emoji: entry } : { emoji: entry[0], tones: entry.slice(1) },
    ),
  }));
}

export function allEmojiGlyphs(groups: readonly EmojiGroup[]): string[] {
  return groups.flatMap(({ items }) => items.flatMap(({ emoji, tones = [] }) => [emoji, ...tones]));
}

/** An emoji keeps all of its tones or none. */
export function filterRenderableGroups(
  groups: readonly EmojiGroup[],
  canRender: (glyph: string) => boolean,
): EmojiGroup[] {
  const reduce = (item: EmojiItem) => (item.tones?.every(canRender) ? item : { emoji: item.emoji });
  // If 👍 can be drawn but only one of its tones can, it stays without tones; if 👎 cannot, it goes
  // even when a tone of it could be drawn. Empty groups are dropped last, so they get neither
  // title nor tab.
  return groups
    .map(({ id, items }) => ({ id, items: items.filter(({ emoji }) => canRender(emoji)).map(reduce) }))
    .filter(({ items }) => items.length > 0);
}

/** The fonts of older Android phones lack many emoji. */
export async function renderableGroups(): Promise<EmojiGroup[]> {
  const groups = await emojiGroups();
  const support = os === "android" ? EmojiSupport.get() : null;
  if (!support?.filterRenderable) return groups;
  try {
    const renderable = new Set(await support.filterRenderable(allEmojiGlyphs(groups)));
    return filterRenderableGroups(groups, (glyph) => renderable.has(glyph));
  } catch (error) {
    console.warn("[emoji] filterRenderable failed", error);
    // Better to offer some glyphs that may not draw than no emoji at all.
    return groups;
  }
}

export function emojiPanelSections(groups: readonly EmojiGroup[], recent: readonly string[]): EmojiGroup[] {
  if (recent.length === 0) return [...groups];
  // Recent items carry no tones, so each keeps the look it was picked in and a long press offers
  // nothing.
  return [{ id: "recent", items: recent.map((emoji) => ({ emoji })) }, ...groups];
}
