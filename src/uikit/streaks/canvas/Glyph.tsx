/*
 * Draws one streak glyph on a square canvas by combining three things derived from style, stage
 * and state: the shapes, their motion and the colours. Shapes and motion are kept between renders,
 * and the colours also depend on the theme and on muted.
 */
import { memo, useMemo } from "react";
import { useTheme } from "../../../foundation/theme";
import { glyphNodes } from "../drawing/glyphNodes";
import type { GlyphState } from "../drawing/nodes";
import { GRAY_PALETTE, glyphColors } from "../drawing/palettes";
import { glyphMotion } from "../motion/glyphMotion";
import { clampStage } from "../streakView";
import type { GlyphStyle } from "../styles";
import { GlyphNodes, MovingGlyphNodes } from "./GlyphNodes";
import { NeonCanvas } from "./NeonCanvas";

export interface GlyphProps {
  style: GlyphStyle;
  stage: number;
  state: GlyphState;
  /** The side of the square canvas. */
  size: number;
  /** The colour of the surface behind, unless that is the theme's background. */
  backdrop?: string;
  animate?: boolean;
  /** Changes the colours to gray, and nothing else. */
  muted?: boolean;
}

export const Glyph = memo(function Glyph({
  style,
  stage,
  state,
  size,
  backdrop,
  animate,
  muted,
}: GlyphProps) {
  const light = useTheme().scheme === "light";
  // Clamped before anything else uses it, so shapes, motion and colours agree on the stage, and
  // two stages that clamp to the same one reuse the same nodes.
  const drawn = clampStage(stage);
  const nodes = useMemo(() => glyphNodes(style, drawn, state), [style, drawn, state]);
  // Not animating and having no motion for this glyph both end in an empty object, which selects
  // the still nodes below.
  const motion = useMemo(
    () => (animate ? glyphMotion(style, drawn, state) : {}),
    [animate, style, drawn, state],
  );
  // Muted replaces the palette only: the state still decides the shapes, and an animated glyph
  // goes on moving.
  const colors = muted ? GRAY_PALETTE : glyphColors(style, drawn, state, { light });

  return (
    <NeonCanvas size={size} colors={colors} backdrop={backdrop}>
      {Object.keys(motion).length > 0 ? (
        <MovingGlyphNodes nodes={nodes} motion={motion} />
      ) : (
        <GlyphNodes nodes={nodes} />
      )}
    </NeonCanvas>
  );
});
