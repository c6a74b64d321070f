import { useId } from "react";
import { StyleSheet, View } from "../../foundation/trackedToolkit";
import { Defs, LinearGradient, Rect, Stop, Svg } from "../../platform/svg";
import { useLayoutSize } from "./useLayoutSize";

interface GradientProps {
  name: string;
  from: { stopColor: string; stopOpacity?: number };
  to: { stopColor: string; stopOpacity?: number };
  /** How far to the right the colour drifts on its way down, as a share of the width. */
  slant?: number;
}

/** Fills its parent from top to bottom. */
export function Gradient({ name, from, to, slant = 0 }: GradientProps) {
  const { width, height, onLayout } = useLayoutSize();
  // Ids are shared by the whole page, and a gradient on a hidden screen would paint nothing.
  const id = `${name}${useId()}`;
  return (
    <View
      aria-hidden
      onLayout={onLayout}
      style={[StyleSheet.absoluteFill, { pointerEvents: "none", overflow: "hidden" }]}
    >
      {width > 0 && (
        <Svg width={width} height={height}>
          <Defs>
            <LinearGradient
              id={id}
              gradientUnits="userSpaceOnUse"
              x1={0}
              y1={0}
              x2={slant * width}
              y2={height}
            >
              <Stop offset={0} {...from} />
              <Stop offset={1} {...to} />
            </LinearGradient>
          </Defs>
          <Rect width={width} height={height} fill={`url(#${id})`} />
        </Svg>
      )}
    </View>
  );
}
