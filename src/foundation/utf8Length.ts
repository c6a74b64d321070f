/** A lone surrogate counts 3, like the replacement character that stands in for it. */
export function utf8Length(text: string): number {
  return new TextEncoder().encode(text).length;
}
