import { splitGraphemes } from "../../content/text/graphemes";

const HASH_MODULUS = 1_000_000_007;

/** Whole graphemes, so that a name that begins with an emoji shows it. */
export function avatarInitials(name: string): string {
  const [first, ...rest] = name.trim().split(/\s+/);
  if (!first) return "?";
  return [first, ...rest.slice(-1)]
    .map((word) => splitGraphemes(word)[0])
    .join("")
    .toUpperCase();
}

/** Hashes UTF-16 units, so that a name has one colour on every screen and every device. */
export function avatarColorOf(name: string, palette: readonly string[]): string | undefined {
  let hash = 0;
  for (let index = 0; index < name.length; index++)
    hash = (hash * 31 + name.charCodeAt(index)) % HASH_MODULUS;
  return palette[hash % palette.length];
}
