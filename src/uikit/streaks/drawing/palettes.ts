/*
 * Chooses the two gradient colours of a glyph. Pets take theirs from their coat and the
 * background's lightness, whatever the stage or state. Other styles use a stage's colours while
 * alive and one fixed pair otherwise, except the sprout, which stays green at every living stage.
 */
import { clampStage, type Stage } from "../streakView";
import { type GlyphStyle, isPetStyle, type PetStyle } from "../styles";
import type { GlyphState } from "./nodes";

/** The two ends of a gradient. */
export type Palette = readonly [start: string, end: string];

export const STAGE_PALETTE: Readonly<Record<Stage, Palette>> = {
  1: ["#2EE6B0", "#4FA8FF"],
  2: ["#4FA8FF", "#8A6BFF"],
  3: ["#5B5BF0", "#FF1F8E"],
  4: ["#FF1F8E", "#FF8A3D"],
  5: ["#FF6A3D", "#FFC93D"],
  6: ["#FFB020", "#FFE27A"],
};

export const GRAY_PALETTE: Palette = ["#77777F", "#A8A6A0"];

const PLANET_PALETTE: Readonly<Record<Stage, Palette>> = {
  1: ["#FFE0B0", "#E07A3A"],
  2: ["#FF8A5A", "#C8322A"],
  3: ["#5DCAFF", "#5BD18A"],
  4: ["#FFF1CF", "#FFB02E"],
  5: ["#D8D4E6", "#8C88A8"],
  6: ["#FFE27A", "#FF8A1E"],
};

const GREEN_LEAVES: Palette = ["#9BF06A", "#2EE6B0"];
const WITHERED_LEAVES: Palette = ["#C9A24A", "#8A6B2E"];
const LOW_BATTERY: Palette = ["#FF6A5A", "#EF9F27"];
/**
 * Equal ends make the gradient a flat colour.
 */
const WEAK_SIGNAL: Palette = ["#EF9F27", "#EF9F27"];

/** The pale pets would fade into a light background, and wear a darker coat there. */
const COATS: Readonly<Record<PetStyle, { usual: Palette; onLight?: Palette }>> = {
  pet_cat_m: { usual: ["#9FD0FF", "#4F8FE8"] },
  pet_bunny_m: { usual: ["#E3E1DA", "#9A988F"], onLight: ["#B8B6AE", "#6E6C66"] },
  pet_bear_m: { usual: ["#F2C27A", "#C27A2A"] },
  pet_wolf_m: { usual: ["#C9C7C0", "#7A7A86"], onLight: ["#9A98A2", "#55545E"] },
  pet_cat_f: { usual: ["#FFB3CC", "#E0508A"] },
  pet_bunny_f: { usual: ["#FFFFFF", "#F4C0D1"], onLight: ["#F4C0D1", "#C7608A"] },
  pet_fox_f: { usual: ["#FFC56B", "#FF7A2E"] },
};

export function glyphColors(
  style: GlyphStyle,
  stage: number,
  state: GlyphState,
  { light }: { light: boolean },
): Palette {
  if (isPetStyle(style)) {
    // A coat without a variant for light backgrounds falls back to its usual one.
    const { usual, onLight = usual } = COATS[style];
    return light ? onLight : usual;
  }
  const isAlive = state === "alive";
  const ofStage = STAGE_PALETTE[clampStage(stage)];
  // With no default and a return type that excludes undefined, a new style without a case fails to
  // compile under strict checks.
  switch (style) {
    case "fire":
    case "crystal":
      return isAlive ? ofStage : GRAY_PALETTE;
    case "sprout":
      return isAlive ? GREEN_LEAVES : WITHERED_LEAVES;
    case "battery":
      return isAlive ? ofStage : LOW_BATTERY;
    case "signal":
      return isAlive ? ofStage : WEAK_SIGNAL;
    case "orbit":
      return isAlive ? PLANET_PALETTE[clampStage(stage)] : GRAY_PALETTE;
  }
}

/** The colour that lies `share` of the way from one "#rrggbb" to another. */
export function mix(from: string, to: string, share: number): string {
  // The offsets skip the "#" and pick the two digits of each channel. `share` must lie between 0
  // and 1: beyond that a channel can leave 0 to 255, and the result is no longer a valid colour.
  const channels = [1, 3, 5].map((offset) => {
    const read = (color: string) => Number.parseInt(color.slice(offset, offset + 2), 16);
    return Math.round(read(from) + (read(to) - read(from)) * share);
  });
  // Padding keeps small channels at two digits, so 5 becomes "05".
  return `#${channels.map((channel) => channel.toString(16).padStart(2, "0")).join("")}`;
}
