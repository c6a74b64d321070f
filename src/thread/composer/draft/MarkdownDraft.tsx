import { memo, useState } from "react";
import type { MarkdownToken } from "../../../content/markdown/token";
import { tokenize } from "../../../content/markdown/tokenize";
import { MONOSPACE, makeStyles } from "../../../foundation/theme";
import { Text } from "../../../foundation/trackedToolkit";
import { commonEnds } from "../../../platform/commonEnds";
import { inlineStyle } from "../../../rendering/richText/inlineStyle";

interface Spans {
  text: string;
  spans: { key: number; token: MarkdownToken }[];
  nextKey: number;
}

/** The draft, character for character, in the styles that its markup will give it. */
export const MarkdownDraft = memo(function MarkdownDraft({ text }: { text: string }) {
  const [drawn, setDrawn] = useState<Spans>({ text: "", spans: [], nextKey: 0 });
  if (drawn.text !== text) {
    setDrawn(spansAfterEdit(drawn, text));
    return null;
  }
  return (
    <Text>
      {drawn.spans.map(({ key, token }) => (
        <Span key={key} token={token} />
      ))}
    </Text>
  );
});

/** A long draft has hundreds of spans. Those before and behind an edit stay as they are, and are not drawn again. */
function spansAfterEdit({ spans, nextKey }: Spans, text: string): Spans {
  const tokens = tokenize(text);
  const { head, tail } = commonEnds(spans, tokens, (span, token) => isSameToken(span.token, token));
  const fresh = tokens
    .slice(head, tokens.length - tail)
    .map((token, index) => ({ key: nextKey + index, token }));
  return {
    text,
    spans: [...spans.slice(0, head), ...fresh, ...spans.slice(spans.length - tail)],
    nextKey: nextKey + fresh.length,
  };
}

function isSameToken(a: MarkdownToken, b: MarkdownToken): boolean {
  const isSameKind = a.marker === b.marker && a.block === b.block && a.url === b.url;
  return isSameKind && a.text === b.text && a.styles.join() === b.styles.join();
}

const Span = memo(function Span({ token }: { token: MarkdownToken }) {
  return <Text style={segmentStyle(token, useStyles())}>{token.text}</Text>;
});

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
