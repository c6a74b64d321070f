import { memo } from "react";
import { View } from "../../foundation/trackedToolkit";
import { glyphPlacement } from "./bounds/placement";
import { Glyph } from "./canvas/Glyph";
import { glyphStateOf } from "./drawing/glyphNodes";
import { clampStage, type StreakKind } from "./streakView";
import { resolveStyle } from "./styles";

export const STREAK_ICON_HEIGHT = 20;

export interface StreakIndicatorProps {
  style?: string | null;
  kind: StreakKind;
  stage: number;
  height?: number;
  /** The colour of the surface behind, unless that is the theme's background. */
  backdrop?: string;
  muted?: boolean;
}

/** A streak's glyph in a line of text, exactly as wide as it is drawn. A ring belongs to the avatar instead. */
export const StreakIndicator = memo(function StreakIndicator({
  style: code,
  kind,
  stage,
  height = STREAK_ICON_HEIGHT,
  backdrop,
  muted,
}: StreakIndicatorProps) {
  const style = resolveStyle(code);
  if (kind === "none" || style === "ring") return null;

  const drawn = clampStage(stage);
  const state = glyphStateOf(kind);
  const { canvas, left, top, width } = glyphPlacement(style, drawn, state !== "alive", height);
  return (
    <View testID="streak-indicator" style={{ width, height, flexShrink: 0, overflow: "visible" }}>
      <View style={{ position: "absolute", left, top, pointerEvents: "none" }}>
        <Glyph style={style} stage={drawn} state={state} size={canvas} backdrop={backdrop} muted={muted} />
      </View>
    </View>
  );
});
