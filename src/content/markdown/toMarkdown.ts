import { type RichBlock, toRichBlocks } from "../rich/blocks";
import { segmentLines } from "../rich/lines";
import type { RichSegment } from "../rich/segments";
import { type InlineStyle, type RichTextValue, STYLE_ORDER } from "../rich/value";
import { characterAt, characterBefore } from "../text/characters";
import { FENCE } from "../text/fences";
import {
  closingForm,
  isFlanked,
  openingForm,
  QUOTE_MARKER,
  STYLE_MARKERS,
  underlineIsFlanked,
  underlineNeedsExplicit,
} from "./dialect";
import { joinGuarded, writeRun } from "./writeText";

/** Written text, or something whose form depends on the characters that will stand around it. */
type Item =
  string | { kind: "italicOpen" | "italicClose" } | { kind: "underline"; runs: readonly RichSegment[] };

/** The draft that `fromMarkdown` reads back as this value, as far as the dialect can express it. */
export function toMarkdown(value: RichTextValue): string {
  return toRichBlocks(value, { autolinks: false })
    .map((block) => blankLinesBefore(block) + writeBlock(block))
    .join("\n");
}

function blankLinesBefore(block: RichBlock): string {
  return block.kind !== "paragraph" && block.gapBefore ? "\n".repeat(block.gapBefore - 1) : "";
}

function writeBlock(block: RichBlock): string {
  if (block.kind === "codeblock") return `${FENCE}${block.lang ?? ""}\n${block.text}\n${FENCE}`;
  const prefix = block.kind === "quote" ? QUOTE_MARKER : "";
  return segmentLines(block.segments)
    .map((line) => prefix + inlineMarkdown(line))
    .join("\n");
}

function inlineMarkdown(line: readonly RichSegment[]): string {
  return joinParts(nestStyles(line, STYLE_ORDER));
}

/** Each style wraps the longest stretches of runs that have it; the later styles nest inside those. */
function nestStyles(runs: readonly RichSegment[], [style, ...innerStyles]: readonly InlineStyle[]): Item[] {
  if (!style) return runs.map((run) => writeRun(run, false));
  return stretchesBy(style, runs).flatMap((stretch): Item[] => {
    if (!stretch.styled) return nestStyles(stretch.runs, innerStyles);
    // Underline is the innermost style, so its stretch holds no further markers.
    if (style === "underline") return [{ kind: "underline", runs: stretch.runs }];
    const inner = nestStyles(stretch.runs, innerStyles);
    if (style === "italic") return [{ kind: "italicOpen" }, ...inner, { kind: "italicClose" }];
    return [STYLE_MARKERS[style], ...inner, STYLE_MARKERS[style]];
  });
}

function stretchesBy(style: InlineStyle, runs: readonly RichSegment[]) {
  const stretches: { styled: boolean; runs: RichSegment[] }[] = [];
  for (const run of runs) {
    const styled = run.styles.includes(style);
    const last = stretches.at(-1);
    if (last?.styled === styled) last.runs.push(run);
    else stretches.push({ styled, runs: [run] });
  }
  return stretches;
}

function joinParts(items: readonly Item[]): string {
  const texts: string[] = [];
  items.forEach((item, index) => {
    const previous = texts.at(-1) ?? "";
    const next = items[index + 1];
    const after = typeof next === "string" ? characterAt(next, 0) : undefined;
    texts.push(writeItem(item, characterBefore(previous, previous.length), after));
  });
  return joinGuarded(texts);
}

function writeItem(item: Item, before: string | undefined, after: string | undefined): string {
  if (typeof item === "string") return item;
  switch (item.kind) {
    case "italicOpen":
      return openingForm("__", !isFlanked("__", before));
    case "italicClose":
      return closingForm("__", !isFlanked("__", after));
    case "underline":
      return writeUnderline(item.runs, before, after);
  }
}

function writeUnderline(runs: readonly RichSegment[], before?: string, after?: string): string {
  const written = (explicit: boolean) => joinGuarded(runs.map((run) => writeRun(run, explicit)));
  const explicit =
    underlineNeedsExplicit(before, runs.map(({ text }) => text).join(""), after) ||
    // The parser will see a link's brackets here, not the letters of its label, so the written text is what
    // counts.
    !underlineIsFlanked(before, written(false), after) ||
    // The guard after a "+" makes the opener explicit anyway, and that needs an explicit close.
    before === "+";
  return joinGuarded([openingForm("++", explicit), written(explicit), closingForm("++", explicit)]);
}
