import { type ReactNode, useState } from "react";
import { makeStyles, motion } from "../../foundation/theme";
import { Animated } from "../../foundation/trackedToolkit";
import { between } from "../motion/animate";
import { useOnOffTransition } from "../motion/useOnOffTransition";

/** Enough to start out of sight before the bar has been measured. */
const ASSUMED_HEIGHT = 120;

/** Slides down over the top of its parent, and back up out of it. */
export function SlidingTopBar({ visible, children }: { visible: boolean; children?: ReactNode }) {
  const styles = useStyles();
  const [height, setHeight] = useState(ASSUMED_HEIGHT);
  const { progress, present } = useOnOffTransition(visible, motion.enter, motion.exit);
  if (!present) return null;
  return (
    <Animated.View
      onLayout={({ nativeEvent }) => setHeight(nativeEvent.layout.height)}
      style={[
        styles.bar,
        !visible && styles.leaving,
        { transform: [{ translateY: between(progress, -height, 0) }] },
      ]}
    >
      {children}
    </Animated.View>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  bar: { position: "absolute", top: 0, left: 0, right: 0, zIndex: 10, backgroundColor: colors.background },
  leaving: { pointerEvents: "none" },
}));
