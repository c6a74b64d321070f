/*
 * A pressable that shrinks while it is held and grows back on release. Its own press handlers keep
 * the pressed state and run the animation, then pass the event on to the caller's.
 */
import { useState } from "react";
import { motion } from "../../foundation/theme";
import {
  Animated,
  Pressable,
  type PressableProps,
  type StyleProp,
  type ViewStyle,
} from "../../foundation/trackedToolkit";
import { animateTo, useAnimatedValue } from "../motion/animate";

export interface PressableScaleProps extends Omit<PressableProps, "style"> {
  /** The scale while held; 1 does not shrink. */
  scaleTo?: number;
  /**
   * The scale's transform is placed after this style, so a transform given here is overridden.
   */
  style?: StyleProp<ViewStyle> | ((state: { pressed: boolean }) => StyleProp<ViewStyle>);
}

/**
 * Made once for the module: a component created during render would be a new type each time and
 * would be mounted anew.
 */
const AnimatedPressable = Animated.createAnimatedComponent(Pressable);

export function PressableScale({
  scaleTo = motion.pressScale,
  style,
  onPressIn,
  onPressOut,
  ...props
}: PressableScaleProps) {
  const scale = useAnimatedValue(1);
  // An animated style cannot be a function of the pressable's state, so the pressed state is kept here.
  const [pressed, setPressed] = useState(false);

  return (
    <AnimatedPressable
      {...props}
      onPressIn={(event) => {
        setPressed(true);
        if (scaleTo !== 1) animateTo(scale, scaleTo, motion.press).start();
        onPressIn?.(event);
      }}
      onPressOut={(event) => {
        setPressed(false);
        // Runs even when scaleTo is 1, so the scale gets back to 1 if scaleTo changed during the
        // press.
        animateTo(scale, 1, motion.release).start();
        onPressOut?.(event);
      }}
      style={[typeof style === "function" ? style({ pressed }) : style, { transform: [{ scale }] }]}
    />
  );
}
