import type { SpellingTable } from "./alphabets";

/** No table has a longer key than "shch". */
const MAX_KEY_LENGTH = 4;

export function longestKeyAt(
  text: string,
  at: number,
  table: SpellingTable,
): { length: number; forms: readonly string[] } | undefined {
  for (let length = Math.min(MAX_KEY_LENGTH, text.length - at); length > 0; length--) {
    const forms = table.get(text.slice(at, at + length));
    if (forms) return { length, forms };
  }
  return undefined;
}

/** The `cap` likeliest spellings. What the table does not know passes through. */
export function transliterate(text: string, table: SpellingTable, cap: number): string[] {
  let spellings = [""];
  for (let at = 0; at < text.length; ) {
    const { length, forms } = longestKeyAt(text, at, table) ?? { length: 1, forms: [text.charAt(at)] };
    spellings = spellings.flatMap((head) => forms.map((form) => head + form)).slice(0, cap);
    at += length;
  }
  return spellings;
}
