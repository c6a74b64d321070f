/*
 * Turns a body and its entities into a flat list of blocks in body order. A cursor walks over the
 * block entities by offset; the text between two of them becomes a paragraph, less one line break
 * at each side that touches a block. Quotes and paragraphs get their runs from segmentsOf, while
 * code keeps its bare text.
 */
import { type RichSegment, type SegmentOptions, segmentsOf } from "./segments";
import { entityEnd, isBlockEntity, isKnownEntity, type RichTextValue, type TextEntity } from "./value";

export interface ParagraphBlock {
  kind: "paragraph";
  segments: RichSegment[];
}

export interface QuoteBlock {
  kind: "quote";
  segments: RichSegment[];
  /** The line breaks since the quote or code block before, when nothing but a blank line parts the two. */
  gapBefore?: number;
}

export interface CodeBlock {
  kind: "codeblock";
  text: string;
  lang?: string;
  /** The offset in the body. */
  at?: number;
  /**
   * Counted as on a quote. Absent when a single break parts the two, or when a paragraph stands
   * between them.
   */
  gapBefore?: number;
}

export type RichBlock = ParagraphBlock | QuoteBlock | CodeBlock;

/** Lays a validated value out for showing or writing. The line break beside a block belongs to no block. */
export function toRichBlocks(
  { body, entities = [] }: RichTextValue,
  { autolinks = true, offsets = false }: Partial<SegmentOptions> = {},
): RichBlock[] {
  // Entities of unknown type are left out here, so their text shows as plain text.
  const inlineEntities = entities.filter((entity) => isKnownEntity(entity) && !isBlockEntity(entity));
  const segments = (from: number, to: number) =>
    segmentsOf(body, inlineEntities, from, to, { autolinks, offsets });

  function blockOf(entity: TextEntity): QuoteBlock | CodeBlock {
    const { type, offset, lang } = entity;
    if (type === "quote") return { kind: "quote", segments: segments(offset, entityEnd(entity)) };
    return {
      kind: "codeblock",
      text: body.slice(offset, entityEnd(entity)),
      ...(lang ? { lang } : {}),
      ...(offsets ? { at: offset } : {}),
    };
  }

  const blocks: RichBlock[] = [];
  let cursor = 0;
  // Reads the cursor when called, so it must run before the cursor moves on. At 0 there is no
  // block before, and a leading break stays text.
  const paragraphStart = () => (cursor > 0 && body[cursor] === "\n" ? cursor + 1 : cursor);

  for (const entity of entities.filter(isBlockEntity).sort((a, b) => a.offset - b.offset)) {
    // Starts inside a block already laid out. It is skipped, and whatever of its text lies beyond
    // that block falls to the next paragraph.
    if (entity.offset < cursor) continue;
    const block = blockOf(entity);
    const start = paragraphStart();
    // One break can be dropped from both sides: in "a\nb" with two blocks, `start` is 2 and `end`
    // is 1, so no paragraph arises.
    const end = body[entity.offset - 1] === "\n" ? entity.offset - 1 : entity.offset;
    const gap = entity.offset - cursor;
    if (end > start) blocks.push({ kind: "paragraph", segments: segments(start, end) });
    else if (cursor > 0 && gap > 1) block.gapBefore = gap;
    blocks.push(block);
    cursor = entityEnd(entity);
  }

  const start = paragraphStart();
  if (start < body.length) blocks.push({ kind: "paragraph", segments: segments(start, body.length) });
  return blocks;
}
