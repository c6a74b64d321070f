export type MoodPlaybackPhase = "idle" | "holding" | "waiting" | "fadingIn" | "playing" | "fadingOut";

export type MoodPlaybackEvent =
  "start" | "stop" | "videoLost" | "videoReady" | "holdElapsed" | "fadeInDone" | "ended" | "fadeOutDone";

/** One play of a mood's video over its photo. */
export interface MoodPlayback {
  phase: MoodPlaybackPhase;
  /** The player has a frame to show. */
  ready: boolean;
  /** Counts the starts. */
  run: number;
}

export const MOOD_PLAYBACK_INITIAL: MoodPlayback = { phase: "idle", ready: false, run: 0 };

export function moodVideoPlaying(phase: MoodPlaybackPhase): boolean {
  return phase === "fadingIn" || phase === "playing";
}

/** An event that changes nothing gives the same object, so that no timer starts again. */
export function nextMoodPlayback(state: MoodPlayback, event: MoodPlaybackEvent): MoodPlayback {
  const { phase } = state;
  const to = (next: MoodPlaybackPhase, ready = state.ready) =>
    next === phase && ready === state.ready ? state : { ...state, phase: next, ready };

  switch (event) {
    case "start":
      return { ...state, phase: "holding", run: state.run + 1 };
    case "stop":
      return to("idle");
    case "videoLost":
      return to("idle", false);
    case "videoReady":
      return state.ready ? state : to(phase === "waiting" ? "fadingIn" : phase, true);
    case "holdElapsed":
      return phase === "holding" ? to(state.ready ? "fadingIn" : "waiting") : state;
    case "fadeInDone":
      return phase === "fadingIn" ? to("playing") : state;
    case "ended":
      return moodVideoPlaying(phase) ? to("fadingOut") : state;
    case "fadeOutDone":
      return phase === "fadingOut" ? to("idle") : state;
  }
}
