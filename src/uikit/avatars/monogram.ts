import { splitGraphemes } from "../../content/text/graphemes";
import { stableHash } from "../../foundation/stableHash";

/** Whole graphemes, so that a name that begins with an emoji shows it. */
export function avatarInitials(name: string): string {
  const [first, ...rest] = name.trim().split(/\s+/);
  if (!first) return "?";
  return [first, ...rest.slice(-1)]
    .map((word) => splitGraphemes(word)[0])
    .join("")
    .toUpperCase();
}

export function avatarColorOf(name: string, palette: readonly string[]): string | undefined {
  return palette[stableHash(name) % palette.length];
}
