import { isRecord } from "../../foundation/json";
import { isBlank, leadingWhitespaceLength } from "../text/characters";
import { clipToGraphemes } from "../text/graphemes";
import { isIndex } from "./members";
import type { QuoteRef, ReplyRef } from "./payloads";

export const MAX_QUOTE_LENGTH = 1024;

const LINE_BREAK = /[\r\n\u2028\u2029]/;

export function clipQuoteText(text: string, max = MAX_QUOTE_LENGTH): string {
  return clipToGraphemes(text, max);
}

/** The ends of the selection may come in either order. */
export function makeReplyQuote(body: string, anchor: number, focus: number): QuoteRef | undefined {
  const start = Math.max(0, Math.min(anchor, focus));
  const selected = body.slice(start, Math.max(start, anchor, focus));
  return quoteOf(selected.trim(), start + leadingWhitespaceLength(selected));
}

export function parseReplyQuote(value: unknown): QuoteRef | undefined {
  if (!isRecord(value) || typeof value.text !== "string" || !isIndex(value.offset)) return undefined;
  return quoteOf(value.text, value.offset);
}

/** Blankness is judged after the clip, which may leave nothing of a text that had something. */
function quoteOf(fullText: string, offset: number): QuoteRef | undefined {
  const text = clipQuoteText(fullText);
  return isBlank(text) ? undefined : { text, offset };
}

/** `liveText` is the preview of the replied message, when the thread has it loaded. */
export function replyHeaderText(
  reply: ReplyRef,
  liveText: string | undefined,
  fallback: string,
): { text: string; quote: boolean } {
  const source = reply.quote?.text ?? liveText ?? reply.excerpt ?? "";
  return { text: oneLine(source) || fallback, quote: reply.quote !== undefined };
}

function oneLine(text: string): string {
  return text.replace(/\s+/g, (gap) => (LINE_BREAK.test(gap) ? " " : gap)).trim();
}
