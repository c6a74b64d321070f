/*
 * Shows one button that either sends or starts a recording, and animates between the two icons.
 * The parent's `mode` decides what a press does, while `shownMode` decides what is seen; they
 * differ while a launch plays. The hook turns changes of `shownMode` into calls on the motion
 * object, whose animated values `Icons` binds to its views.
 */
import { memo, useEffect, useRef, useState } from "react";
import {
  Animated,
  Pressable,
  type StyleProp,
  StyleSheet,
  type ViewStyle,
} from "../../../foundation/trackedToolkit";
import { useDeviceCapabilities } from "../../../uikit/device/devicePerformance";
import { IconMic, IconSend } from "../../../uikit/UiKit";
import { createSendMicMotion, type SendMicMode, type SendMicMotion, TILT_DEGREES } from "./sendMicMotion";

interface SendMicButtonProps {
  mode: SendMicMode;
  sendDisabled: boolean;
  micDisabled: boolean;
  sendLabel: string;
  micLabel: string;
  onSend(): unknown;
  onMic(): unknown;
  iconColor: string;
  style?: StyleProp<ViewStyle>;
}

const ICON_SIZE = 22;

export function SendMicButton(props: SendMicButtonProps) {
  const { mode, sendDisabled, micDisabled } = props;
  const { motion, launching, shownMode, launch } = useSendMicMotion(mode);

  function press(): void {
    // Goes by `mode`, so text typed during a launch can be sent at once; `launch` then returns
    // early and the running flight goes on.
    if (mode === "send") {
      props.onSend();
      launch();
    } else if (!launching) {
      // During a launch the button still looks like "send", and a second tap must not start a recording.
      props.onMic();
    }
  }

  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={shownMode === "send" ? props.sendLabel : props.micLabel}
      accessibilityState={{ disabled: shownMode === "send" ? sendDisabled : micDisabled }}
      disabled={mode === "send" ? sendDisabled : micDisabled}
      onPress={press}
      style={[styles.button, props.style]}
    >
      <Icons motion={motion} color={props.iconColor} />
    </Pressable>
  );
}

function useSendMicMotion(mode: SendMicMode) {
  const { decorativeAnimations } = useDeviceCapabilities();
  // The initializer runs once, so one motion object lives as long as the button. Later modes reach
  // it through the effect below.
  const [motion] = useState(() => createSendMicMotion(mode));
  const [launching, setLaunching] = useState(false);
  // After a send `mode` may turn to "mic" at once. Holding "send" until the launch ends keeps the
  // effect from morphing the icons in mid-flight.
  const shownMode = launching ? "send" : mode;
  // A ref, so that the launch's later timers can ask for the mode of that moment and not the one
  // at the press.
  const last = useRef({ mode, shownMode });

  useEffect(() => {
    // On mount nothing has changed, and the motion already stands at its first mode.
    const hasChanged = last.current.shownMode !== shownMode;
    last.current = { mode, shownMode };
    if (!hasChanged) return;
    if (decorativeAnimations) motion.morphTo(shownMode);
    else motion.jumpTo(shownMode);
  }, [mode, shownMode, decorativeAnimations, motion]);
  // `stop` itself is the cleanup: it cancels the timers still waiting, so none of them goes on
  // with a launch after unmount.
  useEffect(() => motion.stop, [motion]);

  function launch(): void {
    // Without decorative animations `launching` is not set, so the icon follows `mode` directly.
    if (!decorativeAnimations || launching) return;
    setLaunching(true);
    motion.launch(
      () => last.current.mode,
      () => setLaunching(false),
    );
  }

  return { motion, launching, shownMode, launch };
}

/**
 * Both props usually stay the same between renders, so the views are moved by the animated values
 * without rendering again.
 */
const Icons = memo(function Icons({ motion, color }: { motion: SendMicMotion; color: string }) {
  const { micLevel, flying, resting } = motion;
  // Angles outside the range are extended along the same line, so -45 becomes "-45deg".
  const rotate = resting.angle.interpolate({ inputRange: [0, 360], outputRange: ["0deg", "360deg"] });
  // The lift comes before the rotation, so the plane moves straight up and not along its tilt.
  const flight = [{ translateY: flying.lift }, { rotate: `${TILT_DEGREES}deg` }];
  const rest = [{ translateY: resting.lift }, { scale: resting.scale }, { rotate }];
  return (
    <>
      <Animated.View style={[styles.layer, { opacity: micLevel, transform: [{ scale: micLevel }] }]}>
        <IconMic color={color} size={ICON_SIZE} />
      </Animated.View>
      <Animated.View style={[styles.plane, { opacity: flying.opacity, transform: flight }]}>
        <IconSend color={color} size={ICON_SIZE} />
      </Animated.View>
      <Animated.View style={[styles.plane, { opacity: resting.opacity, transform: rest }]}>
        <IconSend color={color} size={ICON_SIZE} />
      </Animated.View>
    </>
  );
});

/**
 * The icons lie on top of each other, and the hidden overflow cuts off a plane that leaves the
 * button.
 */
const styles = StyleSheet.create({
  button: { alignItems: "center", justifyContent: "center", overflow: "hidden" },
  layer: { position: "absolute" },
  /** The paper plane is heavier at its tail, so it looks centred only when it is shifted forward a little. */
  plane: { position: "absolute", paddingLeft: 4 },
});
