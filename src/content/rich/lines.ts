import type { RichSegment } from "./segments";

export interface ListLine {
  /** The runs after the marker; none on an empty line. */
  segments: RichSegment[];
  /** Only on a list line: the marker with its indentation and the spaces after it. */
  marker?: RichSegment[];
}

export interface CodeLine {
  text: string;
  at?: number;
}

const LIST_MARKER = /^[\t \u00a0]*(?:[-*–—•‣▪◦]|\d{1,3}[).])[ \u00a0]+(?=\S)/;

/** 0 when the line is not an item of a list. */
export function listMarkerLength(line: string): number {
  return LIST_MARKER.exec(line)?.[0].length ?? 0;
}

export function hasListLines(segments: readonly RichSegment[]): boolean {
  return textOf(segments)
    .split("\n")
    .some((line) => listMarkerLength(line) > 0);
}

/** One entry a line, with the marker apart from the content so that an item can hang behind it. */
export function splitRichLines(segments: readonly RichSegment[]): ListLine[] {
  return segmentLines(segments).map(separateMarker);
}

/** The runs of each line, without the line breaks. */
export function segmentLines(segments: readonly RichSegment[]): RichSegment[][] {
  let line: RichSegment[] = [];
  const lines = [line];
  for (const segment of segments) {
    let start = 0;
    for (const { length } of segment.text.split("\n")) {
      if (start > 0) {
        line = [];
        lines.push(line);
      }
      if (length > 0) line.push(piece(segment, start, start + length));
      start += length + 1;
    }
  }
  return lines;
}

function separateMarker(line: RichSegment[]): ListLine {
  let remaining = listMarkerLength(textOf(line));
  if (remaining === 0) return { segments: line };
  const marker: RichSegment[] = [];
  const segments: RichSegment[] = [];
  for (const segment of line) {
    const { length } = segment.text;
    const inMarker = Math.min(remaining, length);
    if (segment.mentionUserId && inMarker > 0 && inMarker < length) return { segments: line };
    if (inMarker > 0) marker.push(piece(segment, 0, inMarker));
    if (inMarker < length) segments.push(piece(segment, inMarker, length));
    remaining -= inMarker;
  }
  return { marker, segments };
}

function piece(segment: RichSegment, start: number, end: number): RichSegment {
  if (end - start === segment.text.length) return segment;
  const text = segment.text.slice(start, end);
  return segment.at === undefined ? { ...segment, text } : { ...segment, text, at: segment.at + start };
}

function textOf(segments: readonly RichSegment[]): string {
  return segments.map(({ text }) => text).join("");
}

/** A final line break starts no line. With `base`, the offset of the code, each line carries its own. */
export function splitCodeLines(code: string, base?: number): CodeLine[] {
  const lines = (code.endsWith("\n") ? code.slice(0, -1) : code).split("\n");
  if (base === undefined) return lines.map((text) => ({ text }));
  let nextAt = base;
  return lines.map((text) => {
    const at = nextAt;
    nextAt += text.length + 1;
    return { text, at };
  });
}
