/*
 * Cuts a draft into tokens line by line: a fence that has a closing one takes all lines up to it
 * as code, and other lines lose their quote marker and go to the inline scanner. Everything is
 * appended to one list in draft order. Only a draft that contains a ZWSP gets a second pass, which
 * finds its place in the draft by adding up token lengths and so depends on no character being
 * lost before.
 */
import { closingFenceIndex, FENCE } from "../text/fences";
import { QUOTE_MARKER, styleOfCharacter, ZWSP } from "./dialect";
import { scanInline } from "./inline";
import type { MarkdownToken } from "./token";

/** The texts of the tokens, joined, give the draft exactly. Runs at every keystroke, in linear time. */
export function tokenize(draft: string): MarkdownToken[] {
  const lines = draft.split("\n");
  const tokens: MarkdownToken[] = [];
  for (let index = 0; index < lines.length; index++) {
    if (index > 0) tokens.push({ text: "\n", styles: [] });
    const closing = closingFenceIndex(lines, index, isFenceLine);
    // A fence that is never closed ends up here too and is read as an ordinary line.
    if (closing === undefined) {
      pushLine(tokens, lines[index] ?? "");
    } else {
      pushCodeBlock(tokens, lines.slice(index, closing + 1));
      // The loop's own increment then steps past the closing fence, and the break after it is
      // pushed at the top of the next round.
      index = closing;
    }
  }
  return draft.includes(ZWSP) ? stripLiteralBreaks(tokens, draft) : tokens;
}

function isFenceLine(line: string): boolean {
  return line.startsWith(FENCE);
}

function pushLine(tokens: MarkdownToken[], line: string): void {
  // A lone ">" is a quote line with nothing in it, though it lacks the rest of the marker; the
  // slices below then give ">" and an empty rest.
  if (line !== ">" && !line.startsWith(QUOTE_MARKER)) {
    scanInline(tokens, line, { styles: [] });
    return;
  }
  tokens.push({ text: line.slice(0, QUOTE_MARKER.length), styles: [], marker: true, block: "quote" });
  scanInline(tokens, line.slice(QUOTE_MARKER.length), { styles: [], block: "quote" });
}

/** `lines` holds both fences and what stands between them. */
function pushCodeBlock(tokens: MarkdownToken[], lines: readonly string[]): void {
  const pushMarker = (text = "") => tokens.push({ text, styles: [], marker: true, block: "codeblock" });
  const contentLines = lines.slice(1, -1);
  const content = contentLines.join("\n");
  pushMarker(lines[0]);
  pushMarker("\n");
  if (content) tokens.push({ text: content, styles: [], block: "codeblock" });
  // Counts lines, not characters: one empty line between the fences has no content token but still
  // two breaks, while fences on adjoining lines have just one.
  if (contentLines.length > 0) pushMarker("\n");
  pushMarker(lines.at(-1));
}

/** Makes a marker of every ZWSP that only keeps two marker characters apart, so that readers drop it. */
function stripLiteralBreaks(tokens: readonly MarkdownToken[], draft: string): MarkdownToken[] {
  const result: MarkdownToken[] = [];
  let offset = 0;
  for (const token of tokens) {
    const { text } = token;
    // These tokens are passed on whole: the -1 below keeps the loop from starting.
    const isVerbatim = token.marker || token.url !== undefined || token.block === "codeblock";
    let copied = 0;
    for (let at = isVerbatim ? -1 : text.indexOf(ZWSP); at >= 0; at = text.indexOf(ZWSP, at + 1)) {
      // Looked up in the draft, because the neighbours of a ZWSP at the edge of a token stand in
      // other tokens.
      if (!isLiteralBreak(draft, offset + at)) continue;
      if (at > copied) result.push({ ...token, text: text.slice(copied, at) });
      result.push({ marker: true, ...token, text: ZWSP });
      copied = at + 1;
    }
    // A cut leaves `copied` at 1 or more, even for a ZWSP at the very start, so 0 means that the
    // token is unchanged.
    if (copied === 0) result.push(token);
    else if (copied < text.length) result.push({ ...token, text: text.slice(copied) });
    offset += text.length;
  }
  return result;
}

function isLiteralBreak(draft: string, at: number): boolean {
  // In "*", ZWSP, "*" the neighbours are the same marker character; between "b" and "c" the ZWSP
  // stays content.
  return draft[at - 1] === draft[at + 1] && styleOfCharacter(draft[at - 1]) !== undefined;
}
