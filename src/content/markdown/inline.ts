import { splitAutolinks } from "../rich/autolinks";
import type { InlineStyle } from "../rich/value";
import { characterAt, characterBefore } from "../text/characters";
import {
  hasExplicitForm,
  type InlineMarker,
  isFlanked,
  STYLE_MARKERS,
  styleOfCharacter,
  ZWSP,
} from "./dialect";
import { findOpaqueSpans, type OpaqueSpan } from "./spans";
import type { MarkdownToken } from "./token";

/** What all tokens of one stretch of text share. */
type Context = Pick<MarkdownToken, "styles" | "block">;

interface Scan {
  text: string;
  spans: Map<number, OpaqueSpan>;
  /** The closes that the rest of the text is known to lack. Remembering them keeps the scan linear. */
  missingCloses: Set<string>;
}

interface Close {
  contentEnd: number;
  end: number;
}

interface Pair extends Close {
  style: InlineStyle;
  contentStart: number;
}

/**
 * Appends the tokens of one line. The content of a pair is scanned as a text of its own, blind to what
 * stands around it; as no style nests in itself, that goes at most four levels deep.
 */
export function scanInline(tokens: MarkdownToken[], text: string, context: Context): void {
  const scan: Scan = { text, spans: findOpaqueSpans(text), missingCloses: new Set() };
  const pushMarker = (start: number, end: number) =>
    tokens.push({ text: text.slice(start, end), marker: true, ...context });

  let plainStart = 0;
  let at = 0;
  while (at < text.length) {
    const span = scan.spans.get(at);
    const found = span ?? pairAt(scan, at, context.styles);
    if (!found || span?.kind === "address") {
      at = span?.end ?? at + 1;
      continue;
    }
    pushPlain(tokens, text.slice(plainStart, at), context);
    if ("style" in found) {
      const { style, contentStart, contentEnd } = found;
      pushMarker(at, contentStart);
      scanInline(tokens, text.slice(contentStart, contentEnd), {
        ...context,
        styles: [...context.styles, style],
      });
      pushMarker(contentEnd, found.end);
    } else if (found.kind === "link") {
      const { labelEnd, end } = found;
      pushMarker(at, at + 1);
      tokens.push({ text: text.slice(at + 1, labelEnd), url: text.slice(labelEnd + 2, end - 1), ...context });
      pushMarker(labelEnd, end);
    }
    at = found.end;
    plainStart = at;
  }
  pushPlain(tokens, text.slice(plainStart), context);
}

function pushPlain(tokens: MarkdownToken[], text: string, context: Context): void {
  for (const segment of splitAutolinks(text)) tokens.push({ ...segment, ...context });
}

function pairAt(scan: Scan, at: number, stylesInForce: readonly InlineStyle[]): Pair | undefined {
  const { text } = scan;
  const explicit = text[at] === ZWSP;
  const markerStart = explicit ? at + 1 : at;
  const style = styleOfCharacter(text[markerStart]);
  if (!style || stylesInForce.includes(style)) return undefined;

  const marker = STYLE_MARKERS[style];
  if (!text.startsWith(marker, markerStart)) return undefined;
  const contentStart = markerStart + marker.length;
  const opens = explicit
    ? hasExplicitForm(marker)
    : isFlanked(marker, characterBefore(text, at), characterAt(text, contentStart));
  if (!opens) return undefined;

  // The first close counts even when it leaves no content; the opener is then plain text.
  const close = findClose(scan, marker, contentStart, explicit && style === "underline");
  return close && close.contentEnd > contentStart ? { style, contentStart, ...close } : undefined;
}

function findClose(scan: Scan, marker: InlineMarker, from: number, explicitOnly: boolean): Close | undefined {
  const { text, spans, missingCloses } = scan;
  const explicitClose = marker + ZWSP;
  const wanted = explicitOnly ? explicitClose : marker;
  if (missingCloses.has(wanted)) return undefined;

  const plainCloseAt = (at: number): Close | undefined => {
    if (explicitOnly || !text.startsWith(marker, at)) return undefined;
    const end = at + marker.length;
    return isFlanked(marker, characterAt(text, end), characterBefore(text, at))
      ? { contentEnd: at, end }
      : undefined;
  };

  let at = from;
  while (at < text.length) {
    const span = spans.get(at);
    let close: Close | undefined;
    if (span?.kind === "address") {
      // An address runs to the next white space, so it has swallowed a marker that closes right behind it.
      close = plainCloseAt(span.end - marker.length);
    } else if (text[at] === marker[0]) {
      const isExplicit = hasExplicitForm(marker) && text.startsWith(explicitClose, at);
      close = isExplicit ? { contentEnd: at, end: at + explicitClose.length } : plainCloseAt(at);
    }
    if (close) return close;
    at = span?.end ?? at + 1;
  }
  missingCloses.add(wanted);
  return undefined;
}
