import { useContext, useMemo } from "react";
import { useTheme } from "../../foundation/theme";
import { Animated, Pressable, StyleSheet } from "../../foundation/trackedToolkit";
import { IconMore } from "../../uikit/UiKit";
import {
  CENTER_FADE,
  CellFrameContext,
  centerFade,
  type ThreadViewport,
  ThreadViewportContext,
} from "./viewport";

/** Fainter than this the hint is not something that a finger aims at. */
const MIN_PRESSABLE_OPACITY = 0.4;

/** Shows that a message has a menu: fades in beside the rows in the middle while the reader scrolls. */
export function MessageActionsHint({ onPress }: { onPress?(): void }) {
  const viewport = useContext(ThreadViewportContext);
  const frame = useContext(CellFrameContext);
  if (!viewport || !frame || viewport.viewportH <= 0) return null;
  const centeredAt = frame.y + frame.h / 2 - viewport.viewportH / 2;
  return <FadingButton viewport={viewport} centeredAt={centeredAt} onPress={onPress} />;
}

interface FadingButtonProps {
  viewport: ThreadViewport;
  centeredAt: number;
  onPress?(): void;
}

function FadingButton({ viewport, centeredAt, onPress }: FadingButtonProps) {
  const { scrollY, scrollYNow, viewportH, idleFade, idleNow } = viewport;
  const { colors } = useTheme();
  const opacity = useMemo(() => {
    const { shown, gone } = CENTER_FADE;
    const inputRange = [-gone, -shown, shown, gone].map((heights) => centeredAt + heights * viewportH);
    const nearCenter = scrollY.interpolate({ inputRange, outputRange: [0, 1, 1, 0], extrapolate: "clamp" });
    return Animated.multiply(idleFade, nearCenter);
  }, [scrollY, idleFade, centeredAt, viewportH]);

  function pressIfShown() {
    const shown = centerFade(scrollYNow.current, centeredAt, viewportH) * idleNow.current;
    if (shown >= MIN_PRESSABLE_OPACITY) onPress?.();
  }

  // Unseen most of the time, so it is no stop for the keyboard or a screen reader: the bubble is.
  return (
    <Animated.View aria-hidden style={[styles.hint, { opacity }]}>
      <Pressable testID="message-actions-hint" tabIndex={-1} hitSlop={6} onPress={pressIfShown}>
        <IconMore color={colors.inkSecondary} size={18} />
      </Pressable>
    </Animated.View>
  );
}

// Under the bubble, which keeps the touches where the hint's touch area reaches over it.
const styles = StyleSheet.create({ hint: { alignSelf: "center", paddingHorizontal: 1, zIndex: -1 } });
