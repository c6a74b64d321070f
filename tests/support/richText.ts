import type { RichTextValue, TextEntity } from "../../src/content/rich/value";

/** An entity by its two ends, which read more easily in a table than an offset and a length. */
export function span(type: string, start: number, end: number, fields: object = {}): TextEntity {
  return { type, offset: start, length: end - start, ...fields };
}

export function rich(body: string, ...entities: TextEntity[]): RichTextValue {
  return entities.length > 0 ? { body, entities } : { body };
}
