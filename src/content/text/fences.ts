/** The line that opens a code block, and the one that closes it. */
export const FENCE = "```";

/** The index of the line that closes a code block opened at `opening`; none when no block opens there. */
export function closingFenceIndex(
  lines: readonly string[],
  opening: number,
  isFence: (line: string) => boolean,
): number | undefined {
  if (!isFence(lines[opening] ?? "")) return undefined;
  for (let index = opening + 1; index < lines.length; index++) {
    if (isFence(lines[index] ?? "")) return index;
  }
  return undefined;
}
