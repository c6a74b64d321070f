import { leadingWhitespaceLength } from "../text/characters";
import { validRichText } from "./entities";
import { entityEnd, type RichTextValue, type TextEntity } from "./value";

/** Entities are clipped to the range, but half a name mentions nobody: a cut mention is dropped. */
export function sliceRichText(value: RichTextValue, start: number, end: number): RichTextValue {
  const { body, entities = [] } = value;
  const from = Math.min(Math.max(start, 0), body.length);
  const to = Math.min(Math.max(end, from), body.length);
  const survivors = entities.filter(
    (entity) => entity.type !== "mention" || (entity.offset >= from && entityEnd(entity) <= to),
  );
  return clip(body, survivors, from, to);
}

/** Stops at the edge of a code block, where white space is content. */
export function trimRichText(value: RichTextValue): RichTextValue {
  const { body, entities = [] } = value;
  const codeBlocks = entities.filter(({ type }) => type === "pre");
  const start = Math.min(leadingWhitespaceLength(body), ...codeBlocks.map(({ offset }) => offset));
  const end = Math.max(body.trimEnd().length, start, ...codeBlocks.map(entityEnd));
  return start === 0 && end === body.length ? value : clip(body, entities, start, end);
}

function clip(body: string, entities: readonly TextEntity[], start: number, end: number): RichTextValue {
  const clipped = entities.flatMap((entity) => {
    const from = Math.max(entity.offset, start);
    const length = Math.min(entityEnd(entity), end) - from;
    return length > 0 ? [{ ...entity, offset: from - start, length }] : [];
  });
  return validRichText(body.slice(start, end), clipped);
}
