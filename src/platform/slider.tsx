/*
 * Shows a value on a horizontal track and lets a finger change it. A touch is turned into a value
 * within the bounds, which is held in local state and reported to the caller while the finger
 * moves. Letting go drops the held value, so the slider shows `value` again and depends on the
 * caller having stored what it was told.
 */
import { useState } from "react";
import {
  type GestureResponderEvent,
  type StyleProp,
  StyleSheet,
  View,
  type ViewProps,
  type ViewStyle,
} from "react-native";
import { holdTouches } from "./holdTouches";

export interface SliderProps
  extends Pick<ViewProps, "accessibilityLabel" | "accessibilityActions" | "onAccessibilityAction"> {
  value: number;
  minimumValue: number;
  maximumValue: number;
  /**
   * Steps count from `minimumValue`, not from zero; without a step the value moves freely.
   */
  step?: number;
  minimumTrackTintColor?: string;
  maximumTrackTintColor?: string;
  thumbTintColor?: string;
  style?: StyleProp<ViewStyle>;
  /** Is told the value from which the slide starts. */
  onSlidingStart(value: number): void;
  onValueChange(value: number): void;
  onSlidingComplete(value: number): void;
}

/** The track ends this far inside the slider, so that the thumb has room at both ends. */
export const SLIDER_INSET = 16;

const HEIGHT = 44;
const TRACK_HEIGHT = 4;
/**
 * Half of this, 10, is less than `SLIDER_INSET`, so the thumb stays inside the slider at both
 * ends.
 */
const THUMB_SIZE = 20;

/** While it is held, the thumb follows the finger and not `value`. */
export function Slider(props: SliderProps) {
  const { value, minimumValue: min, maximumValue: max, step } = props;
  const [held, setHeld] = useState<number>();
  const shown = held ?? value;
  // Equal bounds would divide by zero; the thumb then rests at the start.
  const share = max > min ? (shown - min) / (max - min) : 0;

  function valueAt({ nativeEvent, currentTarget }: GestureResponderEvent): number {
    const width = currentTarget instanceof HTMLElement ? currentTarget.offsetWidth : 0;
    // At a width of 232 the track is 200 long, so a touch at 116 lies halfway. The lower limit of
    // 1 avoids dividing by zero when there is no width.
    const along =
      ((nativeEvent.locationX - SLIDER_INSET) / Math.max(1, width - 2 * SLIDER_INSET)) * (max - min);
    // Clamping comes last because rounding can overshoot: from 0 to 10 in steps of 4, the far end
    // rounds to 12 and becomes 10. It also catches touches in the inset.
    return Math.min(Math.max(min + (step ? Math.round(along / step) * step : along), min), max);
  }

  function follow(event: GestureResponderEvent) {
    const next = valueAt(event);
    setHeld(next);
    // Moves within the same step are not reported again.
    if (next !== shown) props.onValueChange(next);
  }

  function letGo(at: number) {
    setHeld(undefined);
    props.onSlidingComplete(at);
  }

  return (
    <View
      ref={holdTouches}
      accessibilityRole="adjustable"
      accessibilityLabel={props.accessibilityLabel}
      accessibilityValue={{ min, max, now: shown }}
      accessibilityActions={props.accessibilityActions}
      onAccessibilityAction={props.onAccessibilityAction}
      style={[styles.slider, props.style]}
      onStartShouldSetResponder={() => true}
      onResponderTerminationRequest={() => false}
      onResponderGrant={(event) => {
        // Has to precede `follow`, which may already report a change for the spot touched.
        props.onSlidingStart(value);
        follow(event);
      }}
      onResponderMove={follow}
      onResponderRelease={(event) => letGo(valueAt(event))}
      onResponderTerminate={() => letGo(shown)}
    >
      <View style={[styles.track, { backgroundColor: props.maximumTrackTintColor ?? "#8888" }]}>
        <View
          style={[
            styles.passed,
            { width: `${share * 100}%`, backgroundColor: props.minimumTrackTintColor ?? "#888" },
          ]}
        />
        <View style={[styles.thumb, { backgroundColor: props.thumbTintColor ?? "#888" }]} />
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  slider: {
    height: HEIGHT,
    justifyContent: "center",
    paddingHorizontal: SLIDER_INSET,
    cursor: "pointer",
  },
  track: { height: TRACK_HEIGHT, borderRadius: TRACK_HEIGHT / 2, flexDirection: "row", alignItems: "center" },
  passed: { height: TRACK_HEIGHT, borderRadius: TRACK_HEIGHT / 2 },
  thumb: {
    width: THUMB_SIZE,
    height: THUMB_SIZE,
    marginLeft: -THUMB_SIZE / 2,
    borderRadius: THUMB_SIZE / 2,
    boxShadow: "0 1px 3px rgba(0, 0, 0, 0.5)",
  },
});
