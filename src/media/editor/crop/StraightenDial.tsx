/*
 * Turns a horizontal drag over a scale of ticks into an angle for the photo. The owner holds the
 * angle, and the scale is drawn around it so that the current value is always under the marker in
 * the middle. A drag reports begin, changes and end; two quick taps in a row also ask for a reset.
 * Accessibility actions take the same route of begin, change and end, one degree at a time.
 */
import { useRef } from "react";
import { t } from "../../../foundation/i18n/translate";
import { type AccessibilityActionEvent, StyleSheet, Text, View } from "../../../foundation/trackedToolkit";
import { now } from "../../../platform/clock";
import { useLayoutSize } from "../../../uikit/heroes/useLayoutSize";
import { ADJUST_ACTIONS, directionOf } from "../controls/adjustActions";
import { EDITOR_COLORS } from "../controls/editorColors";
import type { Point } from "../document/geometry";
import { followTravel, type Touch, useTouch } from "../stage/useTouch";
import { clampStraighten, STRAIGHTEN_LIMIT } from "./crop";

/**
 * Sets both the drawing of the scale and the effect of a drag, which keeps the ticks under the
 * finger: 60 points are 10 degrees.
 */
const PX_PER_DEG = 6;
const TICK_STEP_DEG = 5;
/**
 * Has to be a multiple of `TICK_STEP_DEG`, since only an angle that has a tick can be a major one.
 */
const MAJOR_TICK_STEP_DEG = 15;
/** Nearer to level than this, the dial snaps to it. */
const MAGNET_DEG = 1.5;
const DOUBLE_TAP_MS = 500;
/** A touch that travels less than this is a tap. */
const TAP_POINTS = 6;

/**
 * The added 1 counts both ends: with a limit of 90 there are 180 / 5 + 1 = 37 ticks, from -90 to
 * 90.
 */
const TICKS = Array.from(
  { length: (2 * STRAIGHTEN_LIMIT) / TICK_STEP_DEG + 1 },
  (_, index) => index * TICK_STEP_DEG - STRAIGHTEN_LIMIT,
);

interface StraightenDialProps {
  value: number;
  onBegin(): void;
  onChange(degrees: number): void;
  onEnd(): void;
  onReset(): void;
}

/** The scale follows the finger, so a drag to the left raises the angle. */
export function dialAngle(start: number, travel: number): number {
  // The magnet is tested before rounding. From 10 degrees, a travel of 54 gives 1, which snaps to
  // 0, while a travel of 48 gives 2 and stays. A raw 1.6 is out of its reach and rounds to 2.
  const raw = start - travel / PX_PER_DEG;
  return Math.abs(raw) < MAGNET_DEG ? 0 : clampStraighten(Math.round(raw));
}

export function StraightenDial({ value, onBegin, onChange, onEnd, onReset }: StraightenDialProps) {
  const { width, onLayout } = useLayoutSize();
  // Minus infinity means that no tap is waiting for a second one, as the time since then exceeds
  // any limit.
  const lastTapAt = useRef(-Infinity);

  // `value` is the angle at the time of the touch, and the closure keeps it for the whole drag.
  // Changes are measured from there, so the rounding of one move does not add up with the next.
  function drag(at: Point): Touch {
    let isTap = true;
    onBegin();
    return {
      onChange: followTravel(at, (dx) => {
        // Once the finger has travelled far enough this stays false, so a drag that returns to its
        // start is not taken for a tap.
        isTap &&= Math.abs(dx) < TAP_POINTS;
        onChange(dialAngle(value, dx));
      }),
      onEnd(isCompleted) {
        // The drag is closed before a reset is asked for, so the reset is not part of it.
        onEnd();
        const isSecondTap = isCompleted && isTap && now() - lastTapAt.current <= DOUBLE_TAP_MS;
        // A second tap clears the time, so a third quick one starts a new pair. Of taps at 0, 300
        // and 500 ms, only the one at 300 resets.
        lastTapAt.current = isTap && !isSecondTap ? now() : -Infinity;
        if (isSecondTap) onReset();
      },
    };
  }

  function adjust(action: AccessibilityActionEvent) {
    onBegin();
    // Goes past the magnet, which would otherwise pull a step from 0 to 1 straight back.
    onChange(clampStraighten(value + directionOf(action)));
    onEnd();
  }

  return (
    <View
      {...useTouch(drag)}
      accessibilityRole="adjustable"
      accessibilityLabel={t("photoEdit.straighten")}
      accessibilityValue={{ now: value, min: -STRAIGHTEN_LIMIT, max: STRAIGHTEN_LIMIT }}
      accessibilityActions={ADJUST_ACTIONS}
      onAccessibilityAction={adjust}
      onLayout={onLayout}
      style={styles.dial}
    >
      <Text maxFontSizeMultiplier={1.2} style={styles.value}>{`${value}°`}</Text>
      <View aria-hidden style={styles.scale}>
        {TICKS.map((angle) => {
          // At a width of 360 and a value of 10, the tick for 15 stands at 180 + 5 * 6 = 210.
          // Ticks beyond either end are not rendered.
          const x = width / 2 + (angle - value) * PX_PER_DEG;
          return x >= 0 && x <= width && <Tick key={angle} angle={angle} x={x} />;
        })}
        <View style={styles.marker} />
      </View>
    </View>
  );
}

function Tick({ angle, x }: { angle: number; x: number }) {
  const isMajor = angle % MAJOR_TICK_STEP_DEG === 0;
  return (
    <View style={[styles.tickPlace, { left: x }]}>
      <View style={isMajor ? styles.majorTick : styles.tick} />
      {isMajor && angle !== 0 && <Text allowFontScaling={false} style={styles.label}>{`${angle}°`}</Text>}
    </View>
  );
}

/**
 * A tick's place is 40 wide and pulled back by 20, which centres the line and its label on `left`.
 */
const styles = StyleSheet.create({
  dial: { height: 64, justifyContent: "flex-end", gap: 4, overflow: "hidden" },
  value: { color: EDITOR_COLORS.content, fontSize: 14, fontWeight: "600", textAlign: "center" },
  // A touch ends with the element that it began on, and ticks come and go.
  scale: { height: 36, alignItems: "center", pointerEvents: "none" },
  marker: { width: 2, height: 18, borderRadius: 1, backgroundColor: EDITOR_COLORS.content },
  tickPlace: { position: "absolute", top: 2, width: 40, marginLeft: -20, alignItems: "center", gap: 4 },
  tick: { width: 1, height: 8, marginTop: 3, backgroundColor: "rgba(255,255,255,0.35)" },
  majorTick: { width: 1, height: 14, backgroundColor: "rgba(255,255,255,0.7)" },
  label: { color: "rgba(255,255,255,0.55)", fontSize: 10 },
});
