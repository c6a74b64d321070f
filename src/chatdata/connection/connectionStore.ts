import { withEntry, without } from "../../foundation/records";
import { now, setTimer } from "../../platform/clock";
import { create } from "../../platform/store";

/** Most reconnects and loads are over sooner, and should pass unseen. */
export const APPEAR_DELAY_MS = 600;
/** Once shown, the indicator stays long enough to be read. */
export const MIN_VISIBLE_MS = 1200;

export type ChannelPhase = "connecting" | "online";

interface BusySources {
  channels: Record<string, ChannelPhase>;
  /** How many runs of each named activity are in progress. */
  activities: Record<string, number>;
}

export interface ConnectionState extends BusySources {
  /** Whether headers say "connecting". */
  indicator: boolean;
  setChannelPhase(path: string, phase: ChannelPhase): void;
  forgetChannel(path: string): void;
  beginActivity(name: string): void;
  endActivity(name: string): void;
  reset(): void;
}

export function selectAnyChannelConnecting({ channels, activities }: BusySources): boolean {
  return Object.values(channels).includes("connecting") || Object.values(activities).some((runs) => runs > 0);
}

export const useConnectionStore = create<ConnectionState>()((set, get) => {
  // Only one change of the indicator can be pending at a time, so one timer serves both showing and hiding.
  let cancelFlip: (() => void) | undefined;
  let shownAt = 0;

  function dropFlip() {
    cancelFlip?.();
    cancelFlip = undefined;
  }

  function flip(indicator: boolean) {
    cancelFlip = undefined;
    if (indicator) shownAt = now();
    set({ indicator });
  }

  function update(sources: Partial<BusySources>) {
    set(sources);
    const busy = selectAnyChannelConnecting(get());
    if (busy === get().indicator) return dropFlip();
    // A wrong clock may have been put back since.
    const shownMs = Math.abs(now() - shownAt);
    const delayMs = busy ? APPEAR_DELAY_MS : Math.max(0, MIN_VISIBLE_MS - shownMs);
    cancelFlip ??= setTimer(() => flip(busy), delayMs);
  }

  function countRuns(name: string, change: number) {
    const { activities } = get();
    const runs = (activities[name] ?? 0) + change;
    update({ activities: runs > 0 ? withEntry(activities, name, runs) : without(activities, name) });
  }

  return {
    channels: {},
    activities: {},
    indicator: false,

    setChannelPhase(path, phase) {
      const { channels } = get();
      if (channels[path] !== phase) update({ channels: withEntry(channels, path, phase) });
    },

    forgetChannel(path) {
      const { channels } = get();
      if (channels[path]) update({ channels: without(channels, path) });
    },

    beginActivity: (name) => countRuns(name, 1),
    endActivity: (name) => countRuns(name, -1),

    reset() {
      dropFlip();
      shownAt = 0;
      set({ channels: {}, activities: {}, indicator: false });
    },
  };
});

/** Counts the app as busy while the task runs. */
export async function trackActivity<T>(name: string, task: () => Promise<T>): Promise<T> {
  const { beginActivity, endActivity } = useConnectionStore.getState();
  beginActivity(name);
  try {
    return await task();
  } finally {
    endActivity(name);
  }
}

export function useIsConnecting(): boolean {
  return useConnectionStore((state) => state.indicator);
}
