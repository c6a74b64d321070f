/**
 * Models SVG elements as plain objects and turns them into markup. The builders make shapes,
 * repainted and withHalo derive changed copies without touching the original, and group writes a
 * list out in order, so later shapes cover earlier ones. An attribute set to undefined is left out
 * of the markup, which is how a copy can drop one.
 */
export type Attributes = Record<string, string | number | undefined>;

export interface Shape {
  tag: string;
  attributes: Attributes;
  text?: string;
}

export const WHITE = "#fff";

const XML_ESCAPES: Record<string, string> = { "&": "&amp;", "<": "&lt;", ">": "&gt;", '"': "&quot;" };

export const path = (d: string, paint: Attributes): Shape => ({ tag: "path", attributes: { d, ...paint } });

export function ellipse(cx: number, cy: number, rx: number, ry: number, paint: Attributes): Shape {
  return { tag: "ellipse", attributes: { cx, cy, rx, ry, ...paint } };
}

export const circle = (cx: number, cy: number, r: number, paint: Attributes) => ellipse(cx, cy, r, r, paint);

export const outlined = (fill: string, stroke: string, width: number) => ({
  fill,
  stroke,
  "stroke-width": width,
});

/**
 * The fill is stated as none, since SVG fills a path with black by default.
 */
export const line = (color: string, width: number) => ({
  ...outlined("none", color, width),
  "stroke-linecap": "round",
});

/**
 * The new paint wins by name, so a transform given here replaces the old one and is not added to
 * it.
 */
export function repainted(shape: Shape, paint: Attributes): Shape {
  return { ...shape, attributes: { ...shape.attributes, ...paint } };
}

/** Puts a white copy with a white edge under the shape, so that it stands off any ground. */
export function withHalo(shape: Shape, width: number): [halo: Shape, shape: Shape] {
  return [repainted(shape, { ...outlined(WHITE, WHITE, width), "stroke-linejoin": "round" }), shape];
}

function markupOf({ tag, attributes, text = "" }: Shape): string {
  const given = Object.entries(attributes).filter(([, value]) => value !== undefined);
  // A single pass over the text, so the ampersands of the escapes are not escaped again.
  const content = text.replace(/[&<>"]/g, (character) => XML_ESCAPES[character] ?? character);
  return `<${tag} ${given.map(([name, value]) => `${name}="${value}"`).join(" ")}>${content}</${tag}>`;
}

export function group(shapes: Shape[], transform?: string): string {
  return `<g${transform ? ` transform="${transform}"` : ""}>${shapes.map(markupOf).join("")}</g>`;
}
