import { foldWithMap } from "../../chatdata/db/search/fold";
import { WORD, wordMatcher } from "./query";

/** How many UTF-16 units a snippet keeps before its first hit. */
const SNIPPET_CONTEXT = 40;

export interface HighlightSegment {
  text: string;
  hit: boolean;
}

/** In UTF-16 units of the text as it is shown; `end` is exclusive. */
interface Range {
  start: number;
  end: number;
}

const ELLIPSIS: HighlightSegment = { text: "…", hit: false };

/** The whole text, cut into the words that the terms have found and what lies between them. */
export function highlightSegments(text: string, terms: readonly string[]): HighlightSegment[] {
  return segmentsOf(text, findWords(text, terms), { start: 0, end: text.length });
}

/** One line of the text around its first hit, or its beginning when nothing is found. */
export function snippetSegments(
  body: string,
  terms: readonly string[],
  context = SNIPPET_CONTEXT,
): HighlightSegment[] {
  const text = body.replace(/\s+/g, " ").trim();
  const hits = findWords(text, terms);
  const [first] = hits;
  if (!first) return segmentsOf(text, [], wholeCharacters(text, 0, 2 * context));

  const from = Math.max(0, first.start - context);
  const window = wholeCharacters(text, from, Math.max(first.end + context, from + 2 * context));
  const shownHits = hits.filter((hit) => hit.start < window.end);
  return [
    ...(window.start > 0 ? [ELLIPSIS] : []),
    ...segmentsOf(text, shownHits, window),
    ...(window.end < text.length ? [ELLIPSIS] : []),
  ];
}

/** The whole word is the hit, not only the beginning that a variant covers. */
function findWords(text: string, terms: readonly string[]): Range[] {
  const isHit = wordMatcher(terms);
  const { folded, origin } = foldWithMap(text);
  return [...folded.matchAll(WORD)]
    .filter(([word]) => isHit(word))
    .map(({ 0: word, index }) => {
      const last = origin[index + word.length - 1] ?? 0;
      return { start: origin[index] ?? 0, end: last + (startsPair(text, last) ? 2 : 1) };
    });
}

function startsPair(text: string, at: number): boolean {
  return (text.codePointAt(at) ?? 0) > 0xffff;
}

/** Half of a surrogate pair would be drawn as a box, so an edge that falls inside one takes both halves. */
function wholeCharacters(text: string, start: number, end: number): Range {
  return {
    start: startsPair(text, start - 1) ? start - 1 : start,
    end: Math.min(text.length, startsPair(text, end - 1) ? end + 1 : end),
  };
}

/** A hit that reaches past the window is kept whole. */
function segmentsOf(text: string, hits: readonly Range[], window: Range): HighlightSegment[] {
  const segments: HighlightSegment[] = [];
  let cursor = window.start;
  const takeUpTo = (end: number, hit: boolean) => {
    if (end <= cursor) return;
    segments.push({ text: text.slice(cursor, end), hit });
    cursor = end;
  };
  for (const { start, end } of hits) {
    takeUpTo(start, false);
    takeUpTo(end, true);
  }
  takeUpTo(window.end, false);
  return segments;
}
