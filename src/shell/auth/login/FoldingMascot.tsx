/*
 * Folds the mascot away and back with a single value between 0 and 1, from which height, margin,
 * opacity and scale are derived, so that they move in step.
 */
import { useEffect } from "react";
import { spacing, useByScreen } from "../../../foundation/theme";
import { Animated, Easing, StyleSheet } from "../../../foundation/trackedToolkit";
import { animateTo, between, useAnimatedValue } from "../../../uikit/motion/animate";
import { BrandMascot } from "../../../uikit/UiKit";

const MASCOT_HEIGHT = { compact: 112, regular: 180 };
const GAP_TO_SLOGAN = spacing.md;
const FOLDED_SCALE = 0.85;
const FOLD_MS = 280;

/** The mascot, which gives its room to the long sign-up form. */
export function FoldingMascot({ shown }: { shown: boolean }) {
  const height = useByScreen(MASCOT_HEIGHT);
  const visibility = useAnimatedValue(shown ? 1 : 0);
  useEffect(() => {
    const run = animateTo(visibility, shown ? 1 : 0, FOLD_MS, Easing.out(Easing.cubic));
    run.start();
    // Stopping the running animation lets a quick change of tab turn round from the current
    // position instead of having two animations write the same value.
    return run.stop;
  }, [shown, visibility]);

  const fold = {
    height: between(visibility, 0, height),
    marginBottom: between(visibility, 0, GAP_TO_SLOGAN),
    opacity: visibility,
    transform: [{ scale: between(visibility, FOLDED_SCALE, 1) }],
  };
  return (
    <Animated.View style={[styles.frame, fold]}>
      <BrandMascot height={height} />
    </Animated.View>
  );
}

/**
 * The mascot keeps its full height while the frame shrinks, so the frame has to clip it.
 */
const styles = StyleSheet.create({ frame: { overflow: "hidden" } });
