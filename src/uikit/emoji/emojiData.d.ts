// Both modules are made at build time by tools/emojiData.ts.

declare module "virtual:emoji/groups" {
  /** An entry is a glyph, or a base glyph followed by its skin tones. */
  const groups: { id: string; emoji: (string | [string, ...string[]])[] }[];
  export default groups;
}

declare module "virtual:emoji/sequences" {
  /** All that counts as an emoji in a text, without variation selectors, with a blank between any two. */
  const sequences: string;
  export default sequences;
}
