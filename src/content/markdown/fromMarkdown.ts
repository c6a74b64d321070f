import { validRichText } from "../rich/entities";
import { entityEnd, isInlineStyle, type RichTextValue, type TextEntity } from "../rich/value";
import { isBlank } from "../text/characters";
import { FENCE } from "../text/fences";
import { mentionUserId, QUOTE_MARKER } from "./dialect";
import { isLineBreak, type MarkdownToken } from "./token";
import { tokenize } from "./tokenize";

const VISIBLE_CHARACTER = /[^\s\u200b-\u200d]/;

export function fromMarkdown(text: string): RichTextValue {
  const { body, entities } = readTokens(dropTrailingEmptyQuoteLines(tokenize(text)));
  return validRichText(body, mergeAcrossNewlines(entities, body));
}

/** Null when the draft holds nothing that a recipient would see. */
export function richTextFromInput(text: string): RichTextValue | null {
  const value = fromMarkdown(text);
  return VISIBLE_CHARACTER.test(value.body) ? value : null;
}

export function captionToRichText(caption?: string): RichTextValue {
  return richTextFromInput(caption ?? "") ?? { body: "" };
}

function isQuoteMarker({ text, marker }: MarkdownToken): boolean {
  return marker === true && (text === QUOTE_MARKER || text === ">");
}

function dropTrailingEmptyQuoteLines(tokens: readonly MarkdownToken[]): MarkdownToken[] {
  let kept = tokens.length;
  while (kept > 0) {
    let lineStart = kept;
    while (lineStart > 0 && tokens[lineStart - 1]?.block === "quote") lineStart--;
    const [first, ...rest] = tokens.slice(lineStart, kept);
    if (!first || !rest.every((token) => !token.marker && isBlank(token.text))) break;
    // The line break before the line is dropped with it.
    kept = Math.max(0, lineStart - 1);
  }
  return tokens.slice(0, kept);
}

interface Reading {
  body: string;
  entities: TextEntity[];
  /** This is the open quote, which a further quote line would continue. It becomes an entity when it ends. */
  quote?: { start: number; end: number };
}

function readTokens(tokens: readonly MarkdownToken[]): Reading {
  const reading: Reading = { body: "", entities: [] };
  let codeBlock: MarkdownToken[] = [];
  tokens.forEach((token, index) => {
    if (token.block === "codeblock") {
      codeBlock.push(token);
      if (tokens[index + 1]?.block === "codeblock") return;
      readCodeBlock(reading, codeBlock);
      codeBlock = [];
    } else if (isLineBreak(token)) {
      readLineBreak(reading, tokens[index - 1]);
    } else if (!token.marker) {
      readText(reading, token, tokens[index - 1]);
    }
  });
  closeQuote(reading);
  return reading;
}

/** A block with nothing in it would vanish from the message, so it stays as it was typed, fences and all. */
function readCodeBlock(reading: Reading, tokens: readonly MarkdownToken[]): void {
  const code = tokens.find((token) => !token.marker)?.text ?? "";
  if (isBlank(code)) {
    closeQuote(reading);
    reading.body += tokens.map(({ text }) => text).join("");
    return;
  }
  const lang = tokens[0]?.text.slice(FENCE.length).trim();
  reading.entities.push({ type: "pre", offset: reading.body.length, length: code.length, lang });
  reading.body += code;
}

/** Whether no more than one line break stands between the open quote and the end of the body. */
function continuesQuote({ body }: Reading, quote: { end: number }): boolean {
  return body.length - quote.end <= 1;
}

function readLineBreak(reading: Reading, previous?: MarkdownToken): void {
  const { quote } = reading;
  const endsEmptyQuoteLine = previous !== undefined && isQuoteMarker(previous);
  if (endsEmptyQuoteLine && quote && continuesQuote(reading, quote)) quote.end = reading.body.length;
  reading.body += "\n";
}

function readText(reading: Reading, token: MarkdownToken, previous?: MarkdownToken): void {
  const address = previous?.marker && previous.text === "[" ? token.url : undefined;
  const userId = address && mentionUserId(address);
  const text = userId ? `@${token.text}` : token.text;
  const range = { offset: reading.body.length, length: text.length };

  const isQuoted = token.block === "quote";
  if (reading.quote && !(isQuoted && continuesQuote(reading, reading.quote))) closeQuote(reading);
  reading.body += text;
  if (isQuoted) reading.quote = { start: reading.quote?.start ?? range.offset, end: reading.body.length };

  for (const type of token.styles) reading.entities.push({ type, ...range });
  if (userId) reading.entities.push({ type: "mention", ...range, userId });
  else if (address) reading.entities.push({ type: "link", ...range, url: address });
}

function closeQuote(reading: Reading): void {
  if (!reading.quote) return;
  const { start, end } = reading.quote;
  reading.entities.push({ type: "quote", offset: start, length: end - start });
  reading.quote = undefined;
}

/** Markers cannot span a line break, so a style or a link over several lines is typed once on each. */
function mergeAcrossNewlines(entities: readonly TextEntity[], body: string): TextEntity[] {
  const merged: TextEntity[] = [];
  const latest = new Map<string, TextEntity>();
  for (const entity of entities) {
    const key = entity.type === "link" ? `link:${entity.url}` : entity.type;
    const run = latest.get(key);
    if (run && /^\n*$/.test(body.slice(entityEnd(run), entity.offset))) {
      run.length = entityEnd(entity) - run.offset;
      continue;
    }
    const copy = { ...entity };
    merged.push(copy);
    if (entity.type === "link" || isInlineStyle(entity.type)) latest.set(key, copy);
  }
  return merged;
}
