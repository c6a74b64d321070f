// Reduces the Unicode emoji list, 750 kB with its names and tags, to the glyphs that the app needs.
// src/uikit/emoji/emojiData.d.ts describes the two modules.
import { createRequire } from "node:module";
import type { Plugin } from "vite";

interface ListedEmoji {
  emoji: string;
  /** Absent for the letters that flags are made of. */
  group?: number;
  order?: number;
  /** Of the Unicode emoji standard. */
  version: number;
  /** Two tones for two people who differ. */
  skins?: { emoji: string; tone: number | number[] }[];
}

/** The panel's sections in their order, with the list's group numbers. Number 2, the bare tones, is in none. */
const SECTIONS = {
  people: [0, 1],
  nature: [3],
  food: [4],
  activity: [6],
  travel: [5],
  objects: [7],
  symbols: [8],
  flags: [9],
};

/** Later emoji are still empty boxes on many devices, so the panel does not offer them. */
const NEWEST_OFFERED_VERSION = 15.1;

function readList(): ListedEmoji[] {
  const list: ListedEmoji[] = createRequire(import.meta.url)("emojibase-data/en/data.json");
  return list.filter(({ group }) => group !== undefined).sort((a, b) => (a.order ?? 0) - (b.order ?? 0));
}

/** The list adds selectors that keyboards do not, and two spellings of 👍 would be two reactions. */
const asTyped = (glyph: string) => glyph.replace(/(\p{Emoji_Presentation})\uFE0F/gu, "$1");

/** Of a couple's 25 tones, the picker's one row has room for the five in which both are alike. */
function entryOf({ emoji, skins = [] }: ListedEmoji): string | string[] {
  const tones = skins.filter(({ tone }) => typeof tone === "number").map((skin) => asTyped(skin.emoji));
  return tones.length > 0 ? [asTyped(emoji), ...tones] : asTyped(emoji);
}

function groups() {
  const offered = readList().filter(({ version }) => version <= NEWEST_OFFERED_VERSION);
  return Object.entries(SECTIONS).map(([id, numbers]) => ({
    id,
    emoji: numbers.flatMap((number) => offered.filter(({ group }) => group === number)).map(entryOf),
  }));
}

function sequences(): string {
  return readList()
    .flatMap((listed) => [listed, ...(listed.skins ?? [])])
    .map(({ emoji }) => emoji.replaceAll("\uFE0F", ""))
    .join(" ");
}

export const emojiData: Plugin = {
  name: "emoji-data",
  resolveId: { filter: { id: /^virtual:emoji\/(groups|sequences)$/ }, handler: (id) => `\0${id}` },
  load: {
    filter: { id: /^\0virtual:emoji\// },
    handler: (id) => `export default ${JSON.stringify(id.endsWith("groups") ? groups() : sequences())};`,
  },
};
