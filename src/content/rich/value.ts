/** The canonical order of inline styles; where styles nest, the first is outermost. */
export const STYLE_ORDER = ["bold", "italic", "strike", "underline"] as const;

export type InlineStyle = (typeof STYLE_ORDER)[number];

/** Marks the half-open range of `length` UTF-16 units from `offset`. */
export interface TextEntity {
  /** A style, "pre", "quote", "link" or "mention". A newer build's type is carried along and never shown. */
  type: string;
  offset: number;
  length: number;
  /** The language of a "pre". */
  lang?: string;
  /** The address of a "link". */
  url?: string;
  /** The user of a "mention". */
  userId?: string;
}

export interface RichTextValue {
  /** The text as shown, without any markup. */
  body: string;
  /** Absent, never empty, when there is none. */
  entities?: TextEntity[];
}

export function entityEnd(entity: TextEntity): number {
  return entity.offset + entity.length;
}

export function isInlineStyle(type: string): type is InlineStyle {
  return STYLE_ORDER.some((style) => style === type);
}

export function isBlockEntity({ type }: TextEntity): boolean {
  return type === "pre" || type === "quote";
}

export function isReferenceEntity({ type }: TextEntity): boolean {
  return type === "link" || type === "mention";
}

export function isKnownEntity(entity: TextEntity): boolean {
  return isInlineStyle(entity.type) || isBlockEntity(entity) || isReferenceEntity(entity);
}

export function fitsBody(entity: TextEntity, body: string): boolean {
  return entity.offset >= 0 && entity.length >= 1 && entityEnd(entity) <= body.length;
}
