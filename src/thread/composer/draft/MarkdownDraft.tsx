import { memo } from "react";
import type { MarkdownToken } from "../../../content/markdown/token";
import { tokenize } from "../../../content/markdown/tokenize";
import { fontWeight, makeStyles } from "../../../foundation/theme";
import { Text } from "../../../foundation/trackedToolkit";
import { os } from "../../../platform/device";

/** The draft, character for character, in the styles that its markup will give it. */
export const MarkdownDraft = memo(function MarkdownDraft({ text }: { text: string }) {
  return (
    <Text>
      {tokenize(text).map((token, index) => (
        <Span key={index} token={token} />
      ))}
    </Text>
  );
});

/** A keystroke makes all tokens anew but changes one or two, and a long draft has hundreds. */
const Span = memo(
  function Span({ token }: { token: MarkdownToken }) {
    return <Text style={segmentStyle(token, useStyles())}>{token.text}</Text>;
  },
  ({ token: a }, { token: b }) =>
    a.text === b.text &&
    a.marker === b.marker &&
    a.block === b.block &&
    a.url === b.url &&
    a.styles.join() === b.styles.join(),
);

function segmentStyle(token: MarkdownToken, styles: ReturnType<typeof useStyles>) {
  if (token.marker) return styles.marker;
  const hasBothLines = token.styles.includes("strike") && token.styles.includes("underline");
  return [
    token.styles.map((style) => styles[style]),
    hasBothLines && styles.bothLines,
    token.block === "codeblock" && styles.code,
    token.url !== undefined && styles.link,
  ];
}

const useStyles = makeStyles(({ colors }) => ({
  marker: { color: colors.muted },
  bold: { fontWeight: fontWeight.bold },
  italic: { fontStyle: "italic" },
  strike: { textDecorationLine: "line-through" },
  underline: { textDecorationLine: "underline" },
  bothLines: { textDecorationLine: "underline line-through" },
  code: { fontFamily: os === "ios" ? "Menlo" : "monospace" },
  link: { color: colors.brand },
}));
