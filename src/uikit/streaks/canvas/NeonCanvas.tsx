import { createContext, type ReactNode, useContext, useMemo } from "react";
import { useTheme } from "../../../foundation/theme";
import { Svg } from "../../../platform/svg";
import type { Palette } from "../drawing/palettes";
import { useGradient } from "./useGradient";

/** On a smaller canvas the widest glow would only blur the drawing. */
const COMPACT_BELOW_POINTS = 28;

/** The paints that a canvas offers to the shapes on it. */
export interface Canvas {
  gradient: string;
  background: string;
  dim: string;
  compact: boolean;
}

const CanvasContext = createContext<Canvas>({
  gradient: "url(#g)",
  background: "#121214",
  dim: "#2C2C34",
  compact: false,
});

export function useCanvas(): Canvas {
  return useContext(CanvasContext);
}

interface NeonCanvasProps {
  size: number;
  colors: Palette;
  /** The colour of the surface behind, in which gaps are cut. */
  backdrop?: string;
  children: ReactNode;
}

/** The square of 100 × 100 that glyphs are designed in. Glows and ears may reach beyond it. */
export function NeonCanvas({ size, colors, backdrop, children }: NeonCanvasProps) {
  const theme = useTheme().colors;
  const { definition, paint } = useGradient("streak", colors, [15, 10], [85, 90]);
  const canvas = useMemo(
    () => ({
      gradient: paint,
      background: backdrop ?? theme.background,
      dim: theme.border,
      compact: size < COMPACT_BELOW_POINTS,
    }),
    [paint, backdrop, theme, size],
  );
  return (
    <Svg width={size} height={size} viewBox="0 0 100 100" style={{ overflow: "visible" }} aria-hidden>
      {definition}
      <CanvasContext value={canvas}>{children}</CanvasContext>
    </Svg>
  );
}
