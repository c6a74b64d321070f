/*
 * Picks how a streak is previewed: as a ring around the avatar, as a glyph, or not at all.
 */
import type { ReactNode } from "react";
import { useTheme } from "../../foundation/theme";
import { View } from "../../foundation/trackedToolkit";
import { Glyph } from "./canvas/Glyph";
import { glyphStateOf } from "./drawing/glyphNodes";
import { StreakRing } from "./StreakRing";
import type { StreakView } from "./streakView";
import { resolveStyle } from "./styles";

export interface StreakPreviewProps {
  style?: string | null;
  view: StreakView;
  size: number;
  backdrop?: string;
  animate?: boolean;
  /** The avatar. A ring runs around it; a glyph takes its place. */
  children?: ReactNode;
}

/** A streak's art in a square, whatever its style. */
export function StreakPreview({ style: code, view, size, backdrop, animate, children }: StreakPreviewProps) {
  const { colors } = useTheme();
  const style = resolveStyle(code);
  const square = { width: size, height: size };

  // Without a streak the avatar keeps its square, so the layout does not shift; without an avatar
  // nothing is drawn.
  if (view.kind === "none") return children ? <View style={square}>{children}</View> : null;
  if (style === "ring") {
    // The ring falls back to the surface colour, whereas the glyph below gets an undefined
    // backdrop and is left to its own default. A plain disc gives the ring something to surround
    // when there is no avatar.
    return (
      <StreakRing view={view} size={size} backdrop={backdrop ?? colors.surface} strike animate={animate}>
        {children ?? <View style={[square, { borderRadius: size / 2, backgroundColor: colors.border }]} />}
      </StreakRing>
    );
  }
  // Children are not drawn from here on, even if they were passed.
  const state = glyphStateOf(view.kind);
  return (
    <Glyph style={style} stage={view.stage} state={state} size={size} backdrop={backdrop} animate={animate} />
  );
}
