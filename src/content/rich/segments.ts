import { type AutolinkRange, findAutolinks, type TextRange } from "./autolinks";
import { isSelfLabeledLink } from "./links";
import { entityEnd, type InlineStyle, isReferenceEntity, STYLE_ORDER, type TextEntity } from "./value";

/** A run of text that looks and acts the same throughout: a mention, a link, an autolink or plain text. */
export interface RichSegment {
  text: string;
  /** In `STYLE_ORDER`. */
  styles: InlineStyle[];
  mentionUserId?: string;
  /** As stored; what may be opened is `safeHref` of it. */
  url?: string;
  /** The link's whole label is its address, so opening it holds no surprise. */
  selfLabeled?: true;
  /** The digits of a code, to be copied. */
  copy?: string;
  /** Found in plain text, not marked by an entity. */
  autolink?: true;
  /** The offset in the body. */
  at?: number;
}

export interface SegmentOptions {
  /** Whether to find addresses and digit codes in plain text. */
  autolinks: boolean;
  /** Whether to add `at`. */
  offsets: boolean;
}

type Target = Omit<RichSegment, "text" | "styles" | "at">;

/** What a range stands for, beyond its styles. */
interface TargetRange extends TextRange {
  target: Target;
}

/** Cuts the units `from` … `to` of the body wherever a style or a target begins or ends. */
export function segmentsOf(
  body: string,
  inlineEntities: readonly TextEntity[],
  from: number,
  to: number,
  options: SegmentOptions,
): RichSegment[] {
  const text = body.slice(from, to);
  const windows = inlineEntities
    .filter((entity) => entity.offset < to && entityEnd(entity) > from)
    .map((entity) => ({
      entity,
      start: Math.max(entity.offset, from) - from,
      end: Math.min(entityEnd(entity), to) - from,
    }));
  const references = windows
    .filter(({ entity }) => isReferenceEntity(entity))
    .map(({ entity, start, end }) => ({ start, end, target: referenceTarget(body, entity) }));
  const autolinks = options.autolinks ? findAutolinks(text, references).map(autolinkTarget) : [];
  const targets: TargetRange[] = [...references, ...autolinks].sort((a, b) => a.start - b.start);

  let nextTarget = 0;
  return runsBetween([{ start: 0, end: text.length }, ...windows, ...autolinks], references).map((run) => {
    while ((targets[nextTarget]?.end ?? Number.POSITIVE_INFINITY) <= run.start) nextTarget++;
    const candidate = targets[nextTarget];
    const covering = windows.filter((window) => covers(window, run));
    return {
      text: text.slice(run.start, run.end),
      styles: STYLE_ORDER.filter((style) => covering.some(({ entity }) => entity.type === style)),
      ...(candidate && covers(candidate, run) ? candidate.target : {}),
      ...(options.offsets ? { at: from + run.start } : {}),
    };
  });
}

/** A mention is never cut, so it shows only the styles that cover all of it. */
function runsBetween(ranges: readonly TextRange[], references: readonly TargetRange[]): TextRange[] {
  const mentions = references.filter(({ target }) => target.mentionUserId !== undefined);
  const edges = [...new Set(ranges.flatMap(({ start, end }) => [start, end]))]
    .filter((edge) => !mentions.some(({ start, end }) => start < edge && edge < end))
    .sort((a, b) => a - b);
  return edges.slice(1).map((end, index) => ({ start: edges[index] ?? 0, end }));
}

function covers(outer: TextRange, inner: TextRange): boolean {
  return outer.start <= inner.start && inner.end <= outer.end;
}

function referenceTarget(body: string, entity: TextEntity): Target {
  if (entity.type === "mention") return { mentionUserId: entity.userId };
  const { url = "" } = entity;
  const label = body.slice(entity.offset, entityEnd(entity));
  return isSelfLabeledLink(label, url) ? { url, selfLabeled: true } : { url };
}

function autolinkTarget({ start, end, ...found }: AutolinkRange): TargetRange {
  return { start, end, target: { ...found, autolink: true } };
}
