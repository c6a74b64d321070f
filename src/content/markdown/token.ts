import type { InlineStyle } from "../rich/value";

export interface MarkdownToken {
  /** Exactly the characters of the draft that the token covers; never empty. */
  text: string;
  /** Outermost first. A marker has the styles outside its own pair. */
  styles: readonly InlineStyle[];
  /** Syntax, not content: muted in the draft and dropped from the message. */
  marker?: true;
  block?: "codeblock" | "quote";
  /** On a link's label its address as written; on an address in the text, what it opens. */
  url?: string;
}

/** The break between two lines, as opposed to those inside a code block. */
export function isLineBreak(token: MarkdownToken): boolean {
  return token.text === "\n" && !token.block;
}

export type TokenBlock =
  { kind: "codeblock"; text: string } | { kind: "paragraph" | "quote"; segments: MarkdownToken[] };

/** Groups the content tokens by the kind of their block. Line breaks between two kinds are dropped. */
export function toBlocks(tokens: readonly MarkdownToken[]): TokenBlock[] {
  const blocks: TokenBlock[] = [];
  let heldBreaks: MarkdownToken[] = [];
  for (const token of tokens) {
    if (token.marker) continue;
    if (isLineBreak(token)) {
      heldBreaks.push(token);
      continue;
    }
    const kind = token.block ?? "paragraph";
    const last = blocks.at(-1);
    if (last?.kind !== kind) {
      blocks.push(kind === "codeblock" ? { kind, text: token.text } : { kind, segments: [token] });
    } else if (last.kind === "codeblock") {
      last.text += "\n".repeat(heldBreaks.length) + token.text;
    } else {
      for (const held of heldBreaks) last.segments.push(held);
      last.segments.push(token);
    }
    heldBreaks = [];
  }
  return blocks;
}
