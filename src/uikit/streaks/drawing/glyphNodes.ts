import { clampStage, type StreakKind } from "../streakView";
import { type GlyphStyle, isPetStyle } from "../styles";
import { crystalNodes } from "./crystal";
import { fireNodes } from "./fire";
import { batteryNodes, signalNodes } from "./meters";
import { type GlyphNode, type GlyphState, neon } from "./nodes";
import { orbitNodes } from "./orbit";
import { PETS } from "./petAnatomy";
import { petNodes } from "./pets";
import { sproutNodes } from "./sprout";

const OBJECTS = {
  fire: fireNodes,
  sprout: sproutNodes,
  crystal: crystalNodes,
  battery: batteryNodes,
  orbit: orbitNodes,
  signal: signalNodes,
};

/** A sleeping egg would look like any other, so a pet sleeps fully grown, though without its crown. */
const SLEEPING_STAGE = 5;

const STRIKE = "M18 82L82 18";

export function glyphStateOf(kind: Exclude<StreakKind, "none">): GlyphState {
  return kind;
}

/** A gap cut through the art, and a thin line in it. */
export function strikeNodes(): GlyphNode[] {
  return [{ kind: "stroke", d: STRIKE, w: 9, color: "background" }, neon(STRIKE, 2.6)];
}

export function glyphNodes(style: GlyphStyle, stage: number, state: GlyphState): GlyphNode[] {
  if (!Object.hasOwn(isPetStyle(style) ? PETS : OBJECTS, style)) {
    throw new Error(`Неизвестный стиль серии: ${style}`);
  }
  const gray = state !== "alive";
  const art = isPetStyle(style)
    ? petNodes(style, gray ? SLEEPING_STAGE : clampStage(stage), gray)
    : OBJECTS[style](clampStage(stage), gray);
  return state === "broken" ? [...art, ...strikeNodes()] : art;
}
