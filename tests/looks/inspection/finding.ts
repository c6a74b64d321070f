export interface Finding {
  kind: "cut text" | "small target" | "weak contrast" | "no name" | "screen reader";
  /** What is to be mended: a text, a control, a pair of colours. The report has one entry for each. */
  subject: string;
  /** The first text on which a pair of colours was seen, or a target's size. */
  detail?: string;
}

const MAX_QUOTE_LENGTH = 50;

export function quote(text: string): string {
  const line = text.replace(/\s+/g, " ").trim();
  return `“${line.length > MAX_QUOTE_LENGTH ? `${line.slice(0, MAX_QUOTE_LENGTH)}…` : line}”`;
}
