/** Half-open, in UTF-16 units. */
export interface TextRange {
  start: number;
  end: number;
}

export interface UrlRange extends TextRange {
  /** The address to open. */
  url: string;
}

export interface CodeRange extends TextRange {
  /** The digits as written. */
  copy: string;
}

export type AutolinkRange = UrlRange | CodeRange;

export interface AutolinkSegment {
  text: string;
  url?: string;
  copy?: string;
}

const ADDRESS = /(?:https?:\/\/|www\.)(\S+)/g;
const ADDRESS_HERE = new RegExp(ADDRESS, "y");
const TRAILING_PUNCTUATION = new Set<string | undefined>(").,!?;:'\"»]");
const CODE = /(?<![\p{L}\p{N}])\p{Nd}{4,}(?![\p{L}\p{N}])/gu;

export function findUrlRanges(text: string): UrlRange[] {
  const ranges: UrlRange[] = [];
  for (const match of text.matchAll(ADDRESS)) {
    const address = addressOf(match);
    if (!address) continue;
    ranges.push({ start: match.index, end: match.index + address.length, url: addressTarget(address) });
  }
  return ranges;
}

export function addressTarget(address: string): string {
  return address.startsWith("www.") ? `https://${address}` : address;
}

/** The length of the address that starts exactly at `index`, 0 when none does. Never searches ahead. */
export function autolinkLengthAt(text: string, index: number): number {
  ADDRESS_HERE.lastIndex = index;
  const match = ADDRESS_HERE.exec(text);
  return match ? addressOf(match).length : 0;
}

/** Without the punctuation of the sentence around it. Empty when only the prefix is left, as of "awww...". */
function addressOf([matched, afterPrefix = ""]: RegExpExecArray): string {
  let kept = afterPrefix.length;
  while (TRAILING_PUNCTUATION.has(afterPrefix[kept - 1])) kept--;
  return kept > 0 ? matched.slice(0, matched.length - afterPrefix.length + kept) : "";
}

export function findCodeRanges(text: string): CodeRange[] {
  return Array.from(text.matchAll(CODE), ({ 0: copy, index }) => ({
    start: index,
    end: index + copy.length,
    copy,
  }));
}

/** Addresses and codes in order. Nothing is found inside the `taken` ranges, and nothing runs across one. */
export function findAutolinks(text: string, taken: readonly TextRange[] = []): AutolinkRange[] {
  // Taken ranges are masked: with blanks to end an address, and with letters so that digits beside them are no
  // code.
  const addresses = findUrlRanges(overwrite(text, taken, " "));
  const codes = findCodeRanges(overwrite(text, [...taken, ...addresses], "x"));
  return [...addresses, ...codes].sort(byStart);
}

function overwrite(text: string, ranges: readonly TextRange[], filler: string): string {
  let result = "";
  for (const { start, end } of ranges.toSorted(byStart)) {
    result = (result + text.slice(result.length, start)).padEnd(end, filler);
  }
  return result + text.slice(result.length);
}

function byStart(a: TextRange, b: TextRange): number {
  return a.start - b.start;
}

/** The texts of the segments, joined, give `text` again. */
export function splitAutolinks(text: string, { codes = false }: { codes?: boolean } = {}): AutolinkSegment[] {
  const segments: AutolinkSegment[] = [];
  let cursor = 0;
  for (const { start, end, ...target } of codes ? findAutolinks(text) : findUrlRanges(text)) {
    if (start > cursor) segments.push({ text: text.slice(cursor, start) });
    segments.push({ text: text.slice(start, end), ...target });
    cursor = end;
  }
  if (cursor < text.length) segments.push({ text: text.slice(cursor) });
  return segments;
}
