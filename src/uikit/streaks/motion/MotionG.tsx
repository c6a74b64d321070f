/*
 * Moves a group by writing each frame's matrix and opacity straight to the mounted element, so
 * React renders nothing per frame.
 */
import { type ComponentRef, type ReactNode, useLayoutEffect, useRef } from "react";
import { G, moveGroup } from "../../../platform/svg";
import type { MotionClock } from "./motionClock";
import { type MotionTrack, motionFrame } from "./tracks";

interface MotionGProps {
  tracks: readonly MotionTrack[];
  clock: MotionClock;
  children: ReactNode;
}

/** A group of shapes that follows its tracks. */
export function MotionG({ tracks, clock, children }: MotionGProps) {
  const group = useRef<ComponentRef<typeof G>>(null);
  // follow calls back at once, so the group is in place before the first paint; its return value
  // unsubscribes on cleanup.
  useLayoutEffect(
    () =>
      clock.follow((timeMs) => {
        if (group.current) moveGroup(group.current, motionFrame(tracks, timeMs));
      }),
    [tracks, clock],
  );
  return (
    <G ref={group} testID="streak-motion">
      {children}
    </G>
  );
}
