import type { ReactNode } from "react";
import { KeepRound, useTheme } from "../../foundation/theme";
import { View } from "../../foundation/trackedToolkit";
import { GRAY_PALETTE, STAGE_PALETTE } from "./drawing/palettes";
import { RingArt, RingStrike } from "./ring/RingArt";
import { clampStage, type StreakView } from "./streakView";

export interface StreakRingProps {
  view: StreakView;
  /** The side of the child. The ring lies outside it and takes no room. */
  size: number;
  active?: boolean;
  backdrop?: string;
  /** Whether a broken streak is struck through. */
  strike?: boolean;
  animate?: boolean;
  children?: ReactNode;
}

/** The days towards a streak's next stage, as a ring around an avatar. */
export function StreakRing({
  view,
  size,
  active = true,
  backdrop,
  strike = false,
  animate = false,
  children,
}: StreakRingProps) {
  const { colors } = useTheme();
  const box = { minWidth: size, minHeight: size };
  if (!active || view.kind === "none") return <View style={box}>{children}</View>;

  const isAlive = view.kind === "alive";
  const canvas = {
    size,
    colors: isAlive ? STAGE_PALETTE[clampStage(view.stage)] : GRAY_PALETTE,
    backdrop: backdrop ?? colors.background,
  };
  return (
    <View style={box}>
      <RingArt
        {...canvas}
        length={view.length}
        next={view.next}
        dim={colors.border}
        animate={animate && isAlive}
      />
      {/* The corners of a square avatar would cover most of the ring. */}
      <KeepRound>{children}</KeepRound>
      {strike && view.kind === "broken" && <RingStrike {...canvas} />}
    </View>
  );
}
