import { createContext, type ReactNode, useContext, useEffect, useState } from "react";
import { onFrame } from "../../../platform/clock";

/** The time of the current frame. It reaches what moves without anything being rendered anew. */
export interface MotionClock {
  /** Calls back at once and then at every frame, until the returned function is called. */
  follow(onTime: (timeMs: number) => void): () => void;
}

const SharedClock = createContext<MotionClock | undefined>(undefined);

/** Everything below moves in step, on one frame callback, and freezes while `active` is false. */
export function MotionClockProvider({ active, children }: { active: boolean; children?: ReactNode }) {
  return <SharedClock value={useOwnClock(active)}>{children}</SharedClock>;
}

/** The nearest provider's clock, or else one that runs for as long as the caller is mounted. */
export function useMotionClock(): MotionClock {
  const shared = useContext(SharedClock);
  const own = useOwnClock(shared === undefined);
  return shared ?? own;
}

function useOwnClock(active: boolean): MotionClock {
  const [clock] = useState(createClock);
  useEffect(() => (active ? clock.run() : undefined), [clock, active]);
  return clock;
}

function createClock(): MotionClock & { run(): () => void } {
  const followers = new Set<(timeMs: number) => void>();
  let timeMs = 0;
  return {
    follow(onTime) {
      followers.add(onTime);
      onTime(timeMs);
      return () => followers.delete(onTime);
    },
    run() {
      const resumedAtMs = timeMs;
      return onFrame((elapsedMs) => {
        timeMs = resumedAtMs + elapsedMs;
        for (const onTime of followers) onTime(timeMs);
      });
    },
  };
}
