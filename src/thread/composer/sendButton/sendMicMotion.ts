import { Animated, Easing } from "../../../foundation/trackedToolkit";
import { setTimer } from "../../../platform/clock";

export type SendMicMode = "send" | "mic";
export type SendMicMotion = ReturnType<typeof createSendMicMotion>;

/** The paper plane at rest points up and to the right. */
export const TILT_DEGREES = -45;
const SMALL_SCALE = 0.3;
const TILT_DELAY_MS = 120;
/** The next plane sets out while the first is still leaving. */
const RISE_DELAY_MS = 120;
const RISE_MS = 560;
/** Somebody who goes on typing after a send should not see the microphone flash up. */
const LINGER_MS = 450;

const easeIn = Easing.in(Easing.quad);
const easeInOut = Easing.inOut(Easing.quad);

function tween(value: Animated.Value, toValue: number, duration: number, easing = Easing.out(Easing.cubic)) {
  return Animated.timing(value, { toValue, duration, easing, useNativeDriver: false });
}

/** The three icons of the button: the microphone, the plane that rests in it and the one that flies off. */
export function createSendMicMotion(firstMode: SendMicMode) {
  const value = () => new Animated.Value(0);
  const micLevel = value();
  const resting = { opacity: value(), scale: value(), angle: value(), lift: value() };
  const flying = { opacity: value(), lift: value() };
  const timers = new Set<() => void>();

  function after(ms: number, run: () => void): void {
    const cancel = setTimer(() => {
      timers.delete(cancel);
      run();
    }, ms);
    timers.add(cancel);
  }

  function jumpTo(mode: SendMicMode): void {
    const isSend = mode === "send";
    micLevel.setValue(isSend ? 0 : 1);
    resting.opacity.setValue(isSend ? 1 : 0);
    resting.scale.setValue(isSend ? 1 : SMALL_SCALE);
    resting.angle.setValue(isSend ? TILT_DEGREES : 0);
  }

  function tilt(): void {
    Animated.sequence([
      tween(resting.angle, -57, 250),
      tween(resting.angle, TILT_DEGREES, 130, easeInOut),
    ]).start();
  }

  function morphToSend(): void {
    resting.angle.setValue(0);
    resting.lift.setValue(0);
    resting.scale.setValue(SMALL_SCALE);
    together(tween(micLevel, 0, 140, easeIn), tween(resting.opacity, 1, 180), tween(resting.scale, 1, 180));
    after(TILT_DELAY_MS, tilt);
  }

  function morphToMic(): void {
    together(
      tween(resting.opacity, 0, 160, easeIn),
      tween(resting.scale, SMALL_SCALE, 160, easeIn),
      Animated.spring(micLevel, { toValue: 1, friction: 5, tension: 180, useNativeDriver: false }),
    );
  }

  function flyOff(): void {
    flying.lift.setValue(0);
    flying.opacity.setValue(1);
    resting.opacity.setValue(0);
    const flight = [tween(flying.lift, 3, 46), tween(flying.lift, -52, 184, Easing.in(Easing.cubic))];
    Animated.sequence(flight).start(() => flying.opacity.setValue(0));
  }

  function rise(): void {
    const { lift, angle, scale, opacity } = resting;
    lift.setValue(34);
    angle.setValue(TILT_DEGREES);
    scale.setValue(1);
    opacity.setValue(1);
    together(
      Animated.sequence([tween(lift, -3, 390), tween(lift, 0, 170, easeInOut)]),
      Animated.sequence([tween(angle, -8, 390), tween(angle, 4, 85), tween(angle, 0, 85, easeInOut)]),
    );
  }

  /** `modeNow` is asked as the launch goes on: the user may have typed again meanwhile. */
  function launch(modeNow: () => SendMicMode, onEnd: () => void): void {
    const end = () => {
      if (modeNow() === "send") tilt();
      onEnd();
    };
    flyOff();
    after(RISE_DELAY_MS, rise);
    after(RISE_DELAY_MS + RISE_MS, () => (modeNow() === "send" ? end() : after(LINGER_MS, end)));
  }

  jumpTo(firstMode);
  return {
    micLevel,
    resting,
    flying,
    jumpTo,
    morphTo: (mode: SendMicMode) => (mode === "send" ? morphToSend() : morphToMic()),
    launch,
    stop() {
      for (const cancel of timers) cancel();
    },
  };
}

/** An animation that is cut short does not stop the others, because that would leave an icon half faded. */
function together(...animations: Animated.CompositeAnimation[]): void {
  Animated.parallel(animations, { stopTogether: false }).start();
}
