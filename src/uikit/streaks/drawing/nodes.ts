// A glyph is data before it is a picture: the canvas draws these nodes, the placement measures them
// and the motion tables move them by their tags. All lie in a square of 100 × 100, y downwards.

export type GlyphState = "alive" | "gray" | "broken";

/** "background" cuts a gap in the colour of the surface behind; "dim" is for what is not lit. */
export type GlyphColor = "gradient" | "background" | "dim" | { fixed: string };

/** A number, or its text as an SVG attribute takes it. */
type Decimal = number | `${number}`;

type Shape =
  /** A glowing stroke; `plain` leaves the glow out. */
  | { kind: "neon"; d: string; w: number; color?: GlyphColor; plain?: boolean; dashed?: boolean }
  | { kind: "fill"; d: string; opacity: number; color?: GlyphColor }
  | { kind: "solid"; d: string; color?: GlyphColor }
  | { kind: "stroke"; d: string; w: number; color: GlyphColor }
  /** An area filled and stroked in one colour: the outline of a sticker. */
  | { kind: "halo"; d: string; w: number; color: GlyphColor; opacity?: number }
  | {
      kind: "rect";
      x: number;
      y: number;
      width: number;
      height: number;
      rx: number;
      opacity?: number;
      color?: GlyphColor;
    }
  | { kind: "circle"; cx: Decimal; cy: Decimal; r: Decimal; color: GlyphColor }
  | { kind: "group"; transform: string; children: readonly GlyphNode[] };

/** `anim` is the tag under which a motion table moves the node. */
export type GlyphNode = Shape & { anim?: string };

export const NEON_WIDTH = 2.4;
export const FILL_OPACITY = 0.14;

export function neon(d: string, w = NEON_WIDTH, color?: GlyphColor): GlyphNode {
  return { kind: "neon", d, w, color };
}

export function fill(d: string, opacity = FILL_OPACITY, color?: GlyphColor): GlyphNode {
  return { kind: "fill", d, opacity, color };
}

export function solid(d: string, color?: GlyphColor): GlyphNode {
  return { kind: "solid", d, color };
}

export function group(transform: string, children: readonly GlyphNode[]): GlyphNode {
  return { kind: "group", transform, children };
}

/** A tinted area with a glowing outline: what most things are made of. */
export function glowing(d: string, opacity = FILL_OPACITY): GlyphNode[] {
  return [fill(d, opacity), neon(d)];
}

export function tagged(anim: string, ...nodes: GlyphNode[]): GlyphNode[] {
  return nodes.map((node) => ({ ...node, anim }));
}

/** Small solid shapes that twinkle one after the other. */
export function twinkling(...paths: string[]): GlyphNode[] {
  return paths.flatMap((d, index) => tagged(`star${index}`, solid(d)));
}
