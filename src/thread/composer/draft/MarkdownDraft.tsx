import { memo, type ReactElement, useState } from "react";
import type { MarkdownToken } from "../../../content/markdown/token";
import { tokenize } from "../../../content/markdown/tokenize";
import { MONOSPACE, makeStyles } from "../../../foundation/theme";
import { Text } from "../../../foundation/trackedToolkit";
import { inlineStyle } from "../../../rendering/richText/inlineStyle";

interface Span {
  token: MarkdownToken;
  /** The element is kept, because React skips rendering an element that it has seen before. */
  element: ReactElement;
}

interface Spans {
  text: string;
  /** By where they start in the text. */
  spans: ReadonlyMap<number, Span>;
  nextKey: number;
  /** Spans far behind the last edit may still have their earlier styles. */
  lags: boolean;
}

interface MarkdownDraftProps {
  text: string;
  /** While this is true, only what can be in sight is styled anew. */
  isTyping?: boolean;
}

/** The five lines of the widest input hold fewer characters than this. */
const IN_SIGHT_CHARACTERS = 800;

/** The browser's time to break one span into lines grows with the square of its length. */
const LONG_SPAN_CHARACTERS = 300;

/** The draft, character for character, in the styles that its markup will give it. */
export const MarkdownDraft = memo(function MarkdownDraft({ text, isTyping = false }: MarkdownDraftProps) {
  const [drawn, setDrawn] = useState<Spans>({ text: "", spans: new Map(), nextKey: 0, lags: false });
  if (drawn.text !== text || (drawn.lags && !isTyping)) {
    setDrawn(spansAfterEdit(drawn, text, isTyping));
    return null;
  }
  return <Text>{Array.from(drawn.spans.values(), ({ element }) => element)}</Text>;
});

/**
 * A long draft has hundreds of spans. Those before and after an edit are reused, unless the edit has changed
 * their style. A new marker can do that to all text behind it, and its closing one mostly takes it back.
 */
function spansAfterEdit(before: Spans, text: string, mayLag: boolean): Spans {
  let editAt = 0;
  while (editAt < text.length && text[editAt] === before.text[editAt]) editAt++;
  const growth = text.length - before.text.length;
  function formerSpanAt(start: number): Span | undefined {
    if (start <= editAt) return before.spans.get(start);
    return start - growth > editAt ? before.spans.get(start - growth) : undefined;
  }
  const isOutOfSight = (start: number) =>
    start > editAt + Math.max(growth, 0) + IN_SIGHT_CHARACTERS && before.text.endsWith(text.slice(start));

  const spans = new Map<number, Span>();
  let { nextKey } = before;
  let start = 0;
  for (const token of tokenize(text).flatMap(spanTokens)) {
    const former = formerSpanAt(start);
    if (former && mayLag && isOutOfSight(start)) {
      for (const [at, span] of before.spans) if (at + growth >= start) spans.set(at + growth, span);
      return { text, spans, nextKey, lags: true };
    }
    if (former && looksTheSame(former.token, token)) spans.set(start, former);
    else
      spans.set(start, { token, element: <Segment key={former?.element.key ?? nextKey++} token={token} /> });
    start += token.text.length;
  }
  return { text, spans, nextKey, lags: false };
}

/** A long token is cut behind its sentences, since those cuts stay where they are while the user types. */
function spanTokens(token: MarkdownToken): MarkdownToken[] {
  if (token.text.length < LONG_SPAN_CHARACTERS) return token.text === "" ? [] : [token];
  return token.text.split(/(?<=[.!?…] )/).map((text) => ({ ...token, text }));
}

function looksTheSame(a: MarkdownToken, b: MarkdownToken): boolean {
  if (a.text !== b.text || a.marker !== b.marker) return false;
  return a.marker || (a.block === b.block && a.url === b.url && a.styles.join() === b.styles.join());
}

function Segment({ token }: { token: MarkdownToken }) {
  return <Text style={segmentStyle(token, useStyles())}>{token.text}</Text>;
}

function segmentStyle(token: MarkdownToken, styles: ReturnType<typeof useStyles>) {
  if (token.marker) return styles.marker;
  return [
    inlineStyle(token),
    token.block === "codeblock" && styles.code,
    token.url !== undefined && styles.link,
  ];
}

const useStyles = makeStyles(({ colors }) => ({
  marker: { color: colors.muted },
  code: { fontFamily: MONOSPACE },
  link: { color: colors.brand },
}));
