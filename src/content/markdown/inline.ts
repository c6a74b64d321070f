import { addressTarget } from "../rich/autolinks";
import type { InlineStyle } from "../rich/value";
import { characterAt, characterBefore } from "../text/characters";
import {
  closingForm,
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
  /**
   * These closing markers are known not to occur in the rest of the text. Remembering them keeps the scan
   * linear.
   */
  missingCloses: string[];
}

interface Close {
  contentEnd: number;
  end: number;
}

interface Pair extends Close {
  kind: "pair";
  style: InlineStyle;
  start: number;
  contentStart: number;
}

/** Most lines hold none of this, and need no scan. */
const ANY_SYNTAX = /[*_~+[]|http|www\./;

/**
 * Appends the tokens of one line. The content of a pair is scanned as a text of its own, blind to what
 * stands around it; as no style nests in itself, that goes at most four levels deep.
 */
export function scanInline(tokens: MarkdownToken[], text: string, context: Context): void {
  if (!ANY_SYNTAX.test(text)) {
    if (text) tokens.push({ text, ...context });
    return;
  }
  const scan: Scan = { text, spans: findOpaqueSpans(text), missingCloses: [] };
  let plainStart = 0;
  let at = 0;
  while (at < text.length) {
    const found = scan.spans.get(at) ?? pairAt(scan, at, context.styles);
    if (!found) {
      at++;
      continue;
    }
    if (at > plainStart) tokens.push({ text: text.slice(plainStart, at), ...context });
    pushConstruct(tokens, text, found, context);
    at = found.end;
    plainStart = at;
  }
  if (at > plainStart) tokens.push({ text: text.slice(plainStart), ...context });
}

function pushConstruct(
  tokens: MarkdownToken[],
  text: string,
  found: OpaqueSpan | Pair,
  context: Context,
): void {
  if (found.kind === "address") {
    const address = text.slice(found.start, found.end);
    tokens.push({ text: address, url: addressTarget(address), ...context });
    return;
  }
  const content = text.slice(found.contentStart, found.contentEnd);
  tokens.push({ text: text.slice(found.start, found.contentStart), marker: true, ...context });
  if (found.kind === "link") tokens.push({ text: content, url: found.url, ...context });
  else scanInline(tokens, content, { ...context, styles: [...context.styles, found.style] });
  tokens.push({ text: text.slice(found.contentEnd, found.end), marker: true, ...context });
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
  if (!close || close.contentEnd === contentStart) return undefined;
  return { kind: "pair", style, start: at, contentStart, ...close };
}

function findClose(scan: Scan, marker: InlineMarker, from: number, explicitOnly: boolean): Close | undefined {
  const { text, spans, missingCloses } = scan;
  const wanted = closingForm(marker, explicitOnly);
  if (missingCloses.includes(wanted)) return undefined;

  let at = from;
  while (at < text.length) {
    const span = spans.get(at);
    // An address runs to the next white space, so it has swallowed a marker that closes right behind it.
    const markerStart = span?.kind === "address" ? span.end - marker.length : at;
    if (text.startsWith(marker, markerStart)) {
      const end = markerStart + marker.length;
      if (hasExplicitForm(marker) && text[end] === ZWSP) return { contentEnd: markerStart, end: end + 1 };
      if (!explicitOnly && isFlanked(marker, characterAt(text, end), characterBefore(text, markerStart))) {
        return { contentEnd: markerStart, end };
      }
    }
    at = span?.end ?? at + 1;
  }
  missingCloses.push(wanted);
  return undefined;
}
