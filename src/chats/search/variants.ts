import {
  ARMENIAN_TO_LATIN,
  CYRILLIC_LAYOUT_KEYS,
  CYRILLIC_TO_LATIN,
  LATIN_LAYOUT_KEYS,
  LATIN_TO_ARMENIAN,
  LATIN_TO_CYRILLIC,
} from "./alphabets";
import { kanaToRomaji, romajiToHiragana, toKatakana } from "./kana";
import { transliterate } from "./transliterate";

/** The other forms of a shorter term would be the beginning of too many words. */
export const MIN_TRANSLIT_LENGTH = 3;
const TRANSLIT_CAP = 4;
const ARMENIAN_TRANSLIT_CAP = 2;
const MAX_TERM_VARIANTS = 12;

type Script = "cyrillic" | "armenian" | "kana" | "latin" | "other";

/** The term, then what it may stand for in other scripts and on the other keyboard layout. */
export function termVariants(term: string): string[] {
  if (term.length < MIN_TRANSLIT_LENGTH) return [term];
  const script = scriptOf(term);
  const latin = latinForms(term, script);
  const swapped = script === "latin" || script === "cyrillic" ? swapLayout(term) : undefined;
  const forms = [term, ...latin, ...(latin[0] ? otherScripts(latin[0], script) : []), swapped ?? term];
  return [...new Set(forms)].slice(0, MAX_TERM_VARIANTS);
}

function scriptOf(term: string): Script {
  if (/\p{Script=Cyrillic}/u.test(term)) return "cyrillic";
  if (/\p{Script=Armenian}/u.test(term)) return "armenian";
  if (/[\p{Script=Hiragana}\p{Script=Katakana}]/u.test(term) && !/\p{Script=Han}/u.test(term)) return "kana";
  return /^[a-z0-9]+$/.test(term) ? "latin" : "other";
}

function latinForms(term: string, script: Script): string[] {
  if (script === "latin") return [term];
  if (script === "cyrillic") return transliterate(term, CYRILLIC_TO_LATIN, TRANSLIT_CAP);
  if (script === "armenian") return transliterate(term, ARMENIAN_TO_LATIN, TRANSLIT_CAP);
  const romaji = script === "kana" && kanaToRomaji(term);
  return romaji ? [romaji] : [];
}

function otherScripts(latin: string, typedIn: Script): string[] {
  const hiragana = typedIn !== "kana" && romajiToHiragana(latin);
  return [
    ...(typedIn === "cyrillic" ? [] : transliterate(latin, LATIN_TO_CYRILLIC, TRANSLIT_CAP)),
    ...(typedIn === "armenian" ? [] : transliterate(latin, LATIN_TO_ARMENIAN, ARMENIAN_TRANSLIT_CAP)),
    ...(hiragana ? [hiragana, toKatakana(hiragana)] : []),
  ];
}

/** What the same keys give on the other layout; undefined when a character is on neither. */
export function swapLayout(text: string): string | undefined {
  const [from, to] = /[a-z]/.test(text)
    ? [LATIN_LAYOUT_KEYS, CYRILLIC_LAYOUT_KEYS]
    : [CYRILLIC_LAYOUT_KEYS, LATIN_LAYOUT_KEYS];
  const swapped = [...text].map((character) => to[from.indexOf(character)]);
  return swapped.includes(undefined) ? undefined : swapped.join("");
}
