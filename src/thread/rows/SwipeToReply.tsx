import { type ReactNode, useState } from "react";
import { motion, spacing, useTheme } from "../../foundation/theme";
import {
  Animated,
  type GestureResponderEvent,
  PanResponder,
  StyleSheet,
} from "../../foundation/trackedToolkit";
import { useLatest } from "../../foundation/useLatest";
import { animateTo, useAnimatedValue } from "../../uikit/motion/animate";
import { IconReply } from "../../uikit/UiKit";

/** A finger that has come this far left, and twice as far left as up or down, is not scrolling. */
const CLAIM_POINTS = 12;
/** Let go from here on, the row is answered. */
const REPLY_POINTS = 48;
const MAX_POINTS = 72;
const ICON_SIZE = 22;

/** A row that follows a finger to the left. Without `onReply` it stays put. */
export function SwipeToReply({ onReply, children }: { onReply?(): void; children: ReactNode }) {
  const { colors } = useTheme();
  const [swiping, setSwiping] = useState(false);
  const shift = useAnimatedValue(0);
  const reply = useLatest(onReply);

  const [{ panHandlers }] = useState(() => {
    const slideBack = () =>
      animateTo(shift, 0, motion.release).start(({ finished }) => setSwiping(!finished));
    return PanResponder.create({
      onMoveShouldSetPanResponder: (event, { dx, dy }) =>
        reply.current !== undefined && isTouch(event) && -dx > Math.max(CLAIM_POINTS, 2 * Math.abs(dy)),
      onPanResponderGrant: () => setSwiping(true),
      onPanResponderMove: (_, { dx }) => shift.setValue(Math.max(-MAX_POINTS, Math.min(0, dx))),
      onPanResponderRelease(_, { dx }) {
        if (-dx >= REPLY_POINTS) reply.current?.();
        slideBack();
      },
      onPanResponderTerminate: slideBack,
    });
  });

  return (
    <Animated.View {...panHandlers} style={[styles.row, swiping && { transform: [{ translateX: shift }] }]}>
      {children}
      {swiping && (
        <Animated.View
          style={[
            styles.icon,
            { opacity: shift.interpolate({ inputRange: [-REPLY_POINTS, 0], outputRange: [1, 0] }) },
          ]}
        >
          <IconReply color={colors.brand} size={ICON_SIZE} />
        </Animated.View>
      )}
    </Animated.View>
  );
}

function isTouch({ nativeEvent }: GestureResponderEvent): boolean {
  return "type" in nativeEvent && nativeEvent.type === "touchmove";
}

const styles = StyleSheet.create({
  // Otherwise the browser takes a sideways touch for scrolling, and ends the gesture.
  row: { touchAction: "pan-y" },
  icon: {
    position: "absolute",
    top: 0,
    bottom: 0,
    right: -(ICON_SIZE + spacing.lg),
    justifyContent: "center",
  },
});
