import { autolinkLengthAt, type TextRange } from "../rich/autolinks";

interface AddressSpan extends TextRange {
  kind: "address";
}

/** The content of a link's span is its label. */
interface LinkSpan extends TextRange {
  kind: "link";
  contentStart: number;
  contentEnd: number;
  url: string;
}

/** A stretch of a line inside which nothing reads as a marker. */
export type OpaqueSpan = AddressSpan | LinkSpan;

const LABEL_END = "](";

/** A link's address with its ")": no white space, and parentheses only in pairs that do not nest. */
const LINK_ADDRESS = /(?:[^()\s]|\([^()\s]*\))+\)/y;

/** The links and the addresses of one line, by where they start. */
export function findOpaqueSpans(line: string): Map<number, OpaqueSpan> {
  const spans = new Map<number, OpaqueSpan>();
  const linkAt = createLinkMatcher(line);
  let at = 0;
  while (at < line.length) {
    const unit = line[at];
    let span: OpaqueSpan | undefined;
    if (unit === "[") span = linkAt(at);
    else if (unit === "h" || unit === "w") span = addressAt(line, at);
    if (span) spans.set(at, span);
    at = span?.end ?? at + 1;
  }
  return spans;
}

function addressAt(line: string, start: number): OpaqueSpan | undefined {
  const length = autolinkLengthAt(line, start);
  return length > 0 ? { kind: "address", start, end: start + length } : undefined;
}

/**
 * The matcher must be called from left to right. Every "[" before a "](" shares it and the address after it,
 * so both are looked for once; otherwise a line of brackets would take quadratic time.
 */
function createLinkMatcher(line: string): (start: number) => OpaqueSpan | undefined {
  let labelEnd = -1;
  let end: number | undefined;
  return (start) => {
    if (labelEnd < start) {
      const found = line.indexOf(LABEL_END, start);
      labelEnd = found < 0 ? line.length : found;
      LINK_ADDRESS.lastIndex = labelEnd + LABEL_END.length;
      end = LINK_ADDRESS.test(line) ? LINK_ADDRESS.lastIndex : undefined;
    }
    const contentStart = start + 1;
    if (end === undefined || labelEnd === contentStart) return undefined;
    const url = line.slice(labelEnd + LABEL_END.length, end - 1);
    return { kind: "link", start, contentStart, contentEnd: labelEnd, end, url };
  };
}
