/** The language's own white space (`\s`, `trim`) is exactly the set that messages are trimmed by. */
const WHITESPACE = /\s/;

/** Takes `text[index]` as it comes: there is no white space beyond the ends of a text. */
export function isWhitespace(unit: string | undefined): boolean {
  return unit !== undefined && WHITESPACE.test(unit);
}

export function isBlank(text: string): boolean {
  return text.trim() === "";
}

export function leadingWhitespaceLength(text: string): number {
  return text.length - text.trimStart().length;
}

/** Whether `index` lies between the two units of a surrogate pair. */
export function cutsPair(text: string, index: number): boolean {
  return (text.codePointAt(index - 1) ?? 0) > 0xffff;
}

/** The code point that ends right before `index`. */
export function codePointBefore(text: string, index: number): number | undefined {
  return text.codePointAt(cutsPair(text, index - 1) ? index - 2 : index - 1);
}
