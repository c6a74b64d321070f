export type MoodSwapPhase = "rest" | "growing" | "showing" | "returning";
export type MoodSwapEvent = "trigger" | "grown" | "playbackDone" | "returned";

/** The exchange of the small satellite for the large picture and back. */
export interface MoodSwap {
  phase: MoodSwapPhase;
  /** Counts the completed swaps. */
  run: number;
}

export const MOOD_SWAP_INITIAL: MoodSwap = { phase: "rest", run: 0 };

const NEXT_PHASE: Record<MoodSwapPhase, Partial<Record<MoodSwapEvent, MoodSwapPhase>>> = {
  rest: { trigger: "growing" },
  growing: { grown: "showing" },
  showing: { trigger: "returning", playbackDone: "returning" },
  returning: { returned: "rest" },
};

/** An event that changes nothing gives the same object, so that no timer starts again. */
export function nextMoodSwap(state: MoodSwap, event: MoodSwapEvent): MoodSwap {
  const phase = NEXT_PHASE[state.phase][event];
  if (!phase) return state;
  return { phase, run: phase === "rest" ? state.run + 1 : state.run };
}
