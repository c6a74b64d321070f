import { type ComponentRef, useLayoutEffect, useRef, useState } from "react";
import { EASE_OUT_BEZIER, motion } from "../../foundation/theme";
import { View, type ViewProps } from "../../foundation/trackedToolkit";
import { playEntrance, playExit } from "../../platform/layoutAnimation";
import { useDevicePerformanceStore } from "../device/devicePerformance";

interface AppearProps extends ViewProps {
  /** How far to the right of its place the view starts. */
  fromX?: number;
  /** How far below its place the view starts. */
  fromY?: number;
  /** Whether the view also fades out when it is unmounted. It gives up its room at once. */
  fadesOut?: boolean;
}

const ENTRANCE = { durationMs: motion.enter, curve: EASE_OUT_BEZIER };
const EXIT = { durationMs: motion.exit, curve: EASE_OUT_BEZIER };

const mayMove = () => !useDevicePerformanceStore.getState().reduceMotion;

/** A view that fades in when it is mounted, and only then. */
export function Appear({ fromX = 0, fromY = 0, fadesOut = false, ...props }: AppearProps) {
  const ref = useRef<ComponentRef<typeof View>>(null);
  const [atMount] = useState({ offset: { x: fromX, y: fromY }, fadesOut });

  useLayoutEffect(() => {
    const view = ref.current;
    if (mayMove()) playEntrance(view, atMount.offset, ENTRANCE);
    return () => {
      if (atMount.fadesOut && mayMove()) playExit(view, EXIT);
    };
  }, [atMount]);

  return <View {...props} ref={ref} />;
}
