import type { ComponentType } from "react";
import { Animated } from "../foundation/trackedToolkit";
import { Circle, G, Path } from "../platform/svg";

/** Animated adds `collapsable`, which a browser's SVG elements do not know and React warns of. */
function animated<Props extends object>(Shape: ComponentType<Props>) {
  function Plain(props: Props) {
    return <Shape {...props} collapsable={undefined} />;
  }
  return Animated.createAnimatedComponent(Plain);
}

export const AnimatedCircle = animated(Circle);
export const AnimatedPath = animated(Path);
export const AnimatedG = animated(G);
