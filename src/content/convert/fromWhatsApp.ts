import { findUrlRanges } from "../rich/autolinks";
import { validRichText } from "../rich/entities";
import type { InlineStyle, RichTextValue, TextEntity } from "../rich/value";
import { isWhitespace } from "../text/characters";
import { closingFenceIndex, FENCE } from "../text/fences";

export const MAX_WHATSAPP_LENGTH = 100_000;

const QUOTE_PREFIX = "> ";
const OWN_DIALECT_MARKER = /\*\*|__|~~|\+\+/;

/** The pattern is tested on one UTF-16 unit, so an emoji beside a marker does not count as a boundary. */
const BOUNDARY = /[\s\p{P}\p{S}]/u;

const MARKER_STYLES = new Map<string | undefined, InlineStyle>([
  ["*", "bold"],
  ["_", "italic"],
  ["~", "strike"],
]);

interface Output {
  body: string;
  entities: TextEntity[];
}

interface Line {
  text: string;
  /** The style whose marker stands at each position, if one does. */
  markers: (InlineStyle | undefined)[];
}

/** Whether a pasted text is better imported than read in our own dialect. */
export function looksLikeWhatsApp(text: string): boolean {
  return !OWN_DIALECT_MARKER.test(text) && fromWhatsApp(text).entities !== undefined;
}

export function fromWhatsApp(text: string): RichTextValue {
  if (text.length > MAX_WHATSAPP_LENGTH) return { body: text };
  const lines = text.split("\n");
  const output: Output = { body: "", entities: [] };
  let quoteStart: number | undefined;

  function closeQuote(): void {
    if (quoteStart !== undefined) markFrom(output, quoteStart, "quote");
    quoteStart = undefined;
  }

  for (let index = 0; index < lines.length; index++) {
    const line = lines[index] ?? "";
    const isQuoted = line.startsWith(QUOTE_PREFIX);
    if (!isQuoted) closeQuote();
    if (index > 0) output.body += "\n";

    const lineStart = output.body.length;
    const closing = closingFenceIndex(lines, index, (candidate) => candidate.trim() === FENCE);
    if (closing !== undefined && closing > index + 1) {
      output.body += lines.slice(index + 1, closing).join("\n");
      markFrom(output, lineStart, "pre");
      index = closing;
    } else if (isQuoted) {
      quoteStart ??= lineStart;
      parseLine(output, line.slice(QUOTE_PREFIX.length));
    } else {
      parseLine(output, line);
    }
  }
  closeQuote();
  return validRichText(output.body, output.entities);
}

function markFrom({ body, entities }: Output, offset: number, type: string): void {
  if (body.length > offset) entities.push({ type, offset, length: body.length - offset });
}

function parseLine(output: Output, text: string): void {
  const markers = text.split("").map((unit) => MARKER_STYLES.get(unit));
  for (const { start, end } of findUrlRanges(text)) {
    // An address runs to the next white space, so it has swallowed the markers that close around it.
    let addressEnd = end;
    while (markers[addressEnd - 1]) addressEnd--;
    markers.fill(undefined, start, addressEnd);
  }
  parseInline(output, { text, markers }, 0, text.length);
}

function parseInline(output: Output, line: Line, from: number, to: number): void {
  const { text, markers } = line;
  const isBoundary = (at: number) => at < from || at >= to || BOUNDARY.test(text.charAt(at));
  const opens = (at: number) => isBoundary(at - 1) && !isWhitespace(text[at + 1]);
  const closes = (at: number) => isBoundary(at + 1) && !isWhitespace(text[at - 1]);

  // A search that found no closer is not repeated, which keeps a line full of openers linear.
  const unclosed = new Set<InlineStyle>();
  function closerOf(style: InlineStyle, opener: number): number | undefined {
    if (unclosed.has(style)) return undefined;
    for (let at = opener + 2; at < to; at++) {
      if (markers[at] === style && closes(at)) return at;
    }
    unclosed.add(style);
    return undefined;
  }

  let copied = from;
  for (let at = from; at < to; at++) {
    const style = markers[at];
    const closer = style && opens(at) ? closerOf(style, at) : undefined;
    if (!style || closer === undefined) continue;
    output.body += text.slice(copied, at);
    // The entity is listed before those inside it; its length is filled in after they have been read.
    const entity = { type: style, offset: output.body.length, length: 0 };
    output.entities.push(entity);
    parseInline(output, line, at + 1, closer);
    entity.length = output.body.length - entity.offset;
    at = closer;
    copied = closer + 1;
  }
  output.body += text.slice(copied, to);
}
