import { useRef, useState } from "react";
import type { AccessibilityActionEvent } from "../../../foundation/trackedToolkit";
import { Slider, type SliderProps } from "../../../platform/slider";
import { clampNum } from "../document/geometry";
import { ADJUST_ACTIONS, directionOf } from "./adjustActions";

/** Without a step, an accessibility action moves by this share of the range. */
const ACTION_SHARE = 1 / 20;

/** Keeps the thumb steady under the finger, and reports every slide as a start, its values and an end. */
export function StableSlider({
  value,
  minimumValue = 0,
  maximumValue = 1,
  onSlidingStart,
  onValueChange,
  onSlidingComplete,
  ...slider
}: Partial<SliderProps>) {
  const clamp = (given = minimumValue) => clampNum(given, minimumValue, maximumValue);
  // What the thumb shows instead of the owner's value, until the owner gives another one.
  const [own, setOwn] = useState<{ shown: number; over: number | undefined; isSliding: boolean }>();
  const slide = useRef<{ startValue: number | undefined }>(undefined);
  if (own && !own.isSliding && own.over !== value) setOwn(undefined);
  const shown = clamp(own?.shown ?? value);

  function start(at: number) {
    slide.current = { startValue: value };
    setOwn({ shown, over: value, isSliding: true });
    onSlidingStart?.(clamp(at));
  }

  function complete(at: number) {
    const hasOwnerFollowed = value !== undefined && value !== slide.current?.startValue;
    slide.current = undefined;
    settle(clamp(hasOwnerFollowed ? value : at));
  }

  function settle(final: number) {
    setOwn({ shown: final, over: value, isSliding: false });
    onSlidingComplete?.(final);
  }

  function adjust(action: AccessibilityActionEvent) {
    const next = clamp(
      shown + directionOf(action) * (slider.step ?? (maximumValue - minimumValue) * ACTION_SHARE),
    );
    onSlidingStart?.(shown);
    onValueChange?.(next);
    settle(next);
  }

  return (
    <Slider
      {...slider}
      value={shown}
      minimumValue={minimumValue}
      maximumValue={maximumValue}
      onSlidingStart={start}
      onValueChange={(at) => slide.current && onValueChange?.(clamp(at))}
      onSlidingComplete={complete}
      accessibilityActions={ADJUST_ACTIONS}
      onAccessibilityAction={adjust}
    />
  );
}
