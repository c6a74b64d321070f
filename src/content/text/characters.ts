/** The language's own white space (`\s`, `trim`) is exactly the set that messages are trimmed by. */
const WHITESPACE = /\s/;
const LETTER_OR_NUMBER = /[\p{L}\p{N}]/u;

/** Takes `text[index]` as it comes: there is no white space beyond the ends of a text. */
export function isWhitespace(unit: string | undefined): boolean {
  return unit !== undefined && WHITESPACE.test(unit);
}

export function isLetterOrNumber(character: string | undefined): boolean {
  return character !== undefined && LETTER_OR_NUMBER.test(character);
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

/** The character that starts at `index`, a surrogate pair being one. */
export function characterAt(text: string, index: number): string | undefined {
  return cutsPair(text, index + 1) ? text.slice(index, index + 2) : text[index];
}

/** The character that ends right before `index`, a surrogate pair being one. */
export function characterBefore(text: string, index: number): string | undefined {
  return cutsPair(text, index - 1) ? text.slice(index - 2, index) : text[index - 1];
}
