import { cutsPair } from "./characters";

const ZERO_WIDTH_JOINER = 0x200d;

/** Code points that belong to the character before them. */
const EXTENDERS: readonly (readonly [first: number, last: number])[] = [
  [0x0300, 0x036f], // combining diacritical marks
  [0x1ab0, 0x1aff], // … extended
  [0x1dc0, 0x1dff], // … supplement
  [ZERO_WIDTH_JOINER, ZERO_WIDTH_JOINER],
  [0x20d0, 0x20ff], // combining marks for symbols, the keycap among them
  [0xfe00, 0xfe0f], // variation selectors
  [0xfe20, 0xfe2f], // combining half marks
  [0x1f3fb, 0x1f3ff], // skin tones
  [0xe0020, 0xe007f], // tags
];

function isExtender(codePoint = 0): boolean {
  return EXTENDERS.some(([first, last]) => codePoint >= first && codePoint <= last);
}

function isRegionalIndicator(codePoint = 0): boolean {
  return codePoint >= 0x1f1e6 && codePoint <= 0x1f1ff;
}

/** A flag is two regional indicators, so only the count from the start of the run tells where one ends. */
function cutsFlag(text: string, index: number): boolean {
  if (!isRegionalIndicator(text.codePointAt(index))) return false;
  let indicators = 0;
  for (let at = index - 2; isRegionalIndicator(text.codePointAt(at)); at -= 2) indicators++;
  return indicators % 2 === 1;
}

/**
 * Whether a cut at `index` keeps accented letters, emoji sequences and flags whole. Deliberately not
 * `Intl.Segmenter`: every device must cut a text at the same places, whatever its Unicode tables.
 */
export function isGraphemeBoundary(text: string, index: number): boolean {
  if (index <= 0 || index >= text.length) return true;
  return !(
    cutsPair(text, index) ||
    isExtender(text.codePointAt(index)) ||
    text.charCodeAt(index - 1) === ZERO_WIDTH_JOINER ||
    cutsFlag(text, index)
  );
}

/** The nearest grapheme boundary at or before `index`. */
function graphemeBoundaryAtOrBefore(text: string, index: number): number {
  let boundary = index;
  while (!isGraphemeBoundary(text, boundary)) boundary--;
  return boundary;
}

/** The longest start of `text` that has at most `maxUnits` UTF-16 units and cuts no grapheme. */
export function clipToGraphemes(text: string, maxUnits: number): string {
  return text.slice(0, graphemeBoundaryAtOrBefore(text, Math.max(0, maxUnits)));
}

export function splitGraphemes(text: string): string[] {
  const graphemes: string[] = [];
  let start = 0;
  for (let index = 1; index <= text.length; index++) {
    if (!isGraphemeBoundary(text, index)) continue;
    graphemes.push(text.slice(start, index));
    start = index;
  }
  return graphemes;
}
