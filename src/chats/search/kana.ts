/*
 * Converts between kana and Latin syllables. Both directions walk through the text, take the
 * longest table entry at each place with its first form, and give up at the first character that
 * fits nothing. Katakana becomes hiragana before it is read, so one table serves both.
 */
import { HIRAGANA_TO_ROMAJI, ROMAJI_TO_HIRAGANA } from "./alphabets";
import { longestKeyAt } from "./transliterate";

/** How far above its hiragana each katakana stands in Unicode. */
const KATAKANA_OFFSET = 0x60;
/**
 * Vowels are excluded because "aa" is two syllables, and "n" because `SYLLABIC_N` deals with "nn".
 */
const DOUBLED_CONSONANT = /^([^aeioun])\1/;
const SYLLABIC_N = /^n(?![aeiouy])/;

export function toKatakana(text: string): string {
  return text.replace(/[\u3041-\u3096]/g, (kana) => shifted(kana, KATAKANA_OFFSET));
}

function toHiragana(text: string): string {
  return text.replace(/[\u30a1-\u30f6]/g, (kana) => shifted(kana, -KATAKANA_OFFSET));
}

function shifted(character: string, by: number): string {
  return String.fromCharCode(character.charCodeAt(0) + by);
}

/** Undefined when the text is not made of Japanese syllables. */
export function romajiToHiragana(text: string): string | undefined {
  let kana = "";
  for (let at = 0; at < text.length; ) {
    const syllable = syllableAt(text, at);
    if (!syllable) return undefined;
    kana += syllable.forms[0];
    at += syllable.length;
  }
  return kana;
}

/**
 * A doubled consonant uses up one letter only, so "kitte" is read as "ki", "t", "te".
 */
function syllableAt(romaji: string, at: number) {
  const pair = romaji.slice(at, at + 2);
  if (DOUBLED_CONSONANT.test(pair)) return { length: 1, forms: ["っ"] };
  if (SYLLABIC_N.test(pair)) return { length: 1, forms: ["ん"] };
  return longestKeyAt(romaji, at, ROMAJI_TO_HIRAGANA);
}

/** Undefined when a character has no reading. */
export function kanaToRomaji(text: string): string | undefined {
  const kana = toHiragana(text);
  let romaji = "";
  for (let at = 0; at < kana.length; ) {
    const syllable = longestKeyAt(kana, at, HIRAGANA_TO_ROMAJI);
    // "っ" takes the first letter of the next syllable, or nothing at the end; "ー" repeats the last
    // letter written, so "ラー" gives "raa".
    if (syllable) romaji += syllable.forms[0];
    else if (kana[at] === "っ") romaji += longestKeyAt(kana, at + 1, HIRAGANA_TO_ROMAJI)?.forms[0]?.[0] ?? "";
    else if (kana[at] === "ー") romaji += romaji.slice(-1);
    else return undefined;
    at += syllable?.length ?? 1;
  }
  return romaji;
}
