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
}

/** The draft, character for character, in the styles that its markup will give it. */
export const MarkdownDraft = memo(function MarkdownDraft({ text }: { text: string }) {
  const [drawn, setDrawn] = useState<Spans>({ text: "", spans: new Map(), nextKey: 0 });
  if (drawn.text !== text) {
    setDrawn(spansAfterEdit(drawn, text));
    return null;
  }
  return <Text>{Array.from(drawn.spans.values(), ({ element }) => element)}</Text>;
});

/**
 * A long draft has hundreds of spans. Those before and after an edit are reused, unless the edit has changed
 * their style, as a new marker can for all text behind it.
 */
function spansAfterEdit(before: Spans, text: string): Spans {
  let editAt = 0;
  while (editAt < text.length && text[editAt] === before.text[editAt]) editAt++;
  const growth = text.length - before.text.length;
  function formerSpanAt(start: number): Span | undefined {
    if (start <= editAt) return before.spans.get(start);
    return start - growth > editAt ? before.spans.get(start - growth) : undefined;
  }

  const spans = new Map<number, Span>();
  let { nextKey } = before;
  let start = 0;
  for (const token of tokenize(text).filter((token) => token.text !== "")) {
    const former = formerSpanAt(start);
    if (former && looksTheSame(former.token, token)) spans.set(start, former);
    else
      spans.set(start, { token, element: <Segment key={former?.element.key ?? nextKey++} token={token} /> });
    start += token.text.length;
  }
  return { text, spans, nextKey };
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
