import { type ComponentRef, type ReactNode, useEffect, useEffectEvent, useRef } from "react";
import type { Animated, View } from "../../../foundation/trackedToolkit";
import { onFrame } from "../../../platform/clock";
import type { DeviceCapabilities } from "../../../uikit/device/capabilities";
import type { AudioLevels } from "./audioLevels";

export interface EqualizerProps extends AudioLevels {
  /** The diameter of the avatar, which comes as the child. */
  size: number;
  micOn: boolean;
  mode: DeviceCapabilities["callEqualizer"];
  children: ReactNode;
}

export type Side = keyof AudioLevels;

/** The golden angle: with it, no two bars swing in step. */
const PHASE_STEP = 2.399;

/** How far one of `count` bars reaches at full level, from 0 to 1. Those in the middle reach furthest. */
export function swing(side: Side, index: number, count: number, seconds: number): number {
  const weight = 0.45 + 0.55 * Math.sin((Math.PI * (index + 0.5)) / count);
  const speed = 5 + ((7 * index) % 5);
  const phase = PHASE_STEP * index + (side === "me" ? 1 : 0);
  return weight * (0.55 + 0.45 * Math.sin(seconds * speed + phase));
}

interface BarRow {
  side: Side;
  count: number;
  level: Animated.Value;
  muted: boolean;
}

/** Calls `paint` for each bar at every frame, with how far it reaches. Gives the `ref` of the bar at an index. */
export function useSwingingBars(
  { side, count, level, muted }: BarRow,
  paint: (view: unknown, reach: number) => void,
) {
  const views = useRef<unknown[]>([]);
  const paintBar = useEffectEvent(paint);

  useEffect(() => {
    let loudness = 0;
    let painted: number | undefined;
    const listener = level.addListener(({ value }) => {
      loudness = muted ? 0 : value;
    });
    const stop = onFrame((ms) => {
      // Silence looks the same at every frame.
      if (loudness === 0 && painted === 0) return;
      painted = loudness;
      for (let index = 0; index < count; index += 1) {
        paintBar(views.current[index], loudness * swing(side, index, count, ms / 1000));
      }
    });
    return () => {
      stop();
      level.removeListener(listener);
    };
  }, [side, count, level, muted]);

  return (index: number) => (view: ComponentRef<typeof View> | null) => {
    views.current[index] = view;
  };
}
