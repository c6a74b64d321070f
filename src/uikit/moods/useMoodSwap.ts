import { useEffect, useReducer } from "react";
import { setTimer } from "../../platform/clock";
import { useDeviceCapabilities } from "../device/devicePerformance";
import { useAnimatedValue } from "../motion/animate";
import { moodTween, play } from "./moodTween";
import { MOOD_SWAP_INITIAL, nextMoodSwap } from "./swap";
import { MOOD_PHOTO_SHOW_MS, MOOD_SWAP_MS, MOOD_VIDEO_SHOW_MAX_MS } from "./timing";

/** Runs the swap with its timers. `progress` goes from 0, the satellite, to 1, the large picture. */
export function useMoodSwap(hasVideo: boolean) {
  const { decorativeAnimations, videoNoteAutoplay } = useDeviceCapabilities();
  const [{ phase }, send] = useReducer(nextMoodSwap, MOOD_SWAP_INITIAL);
  const progress = useAnimatedValue(0);

  const swapMs = decorativeAnimations ? MOOD_SWAP_MS : 0;
  useEffect(() => {
    if (phase !== "growing" && phase !== "returning") return;
    const target = phase === "growing" ? 1 : 0;
    const stopMoving = play(moodTween(progress, target, swapMs));
    // A timer ends the phase and not the animation, which gets no frames while the app is hidden.
    const stopTimer = setTimer(() => {
      progress.setValue(target);
      send(phase === "growing" ? "grown" : "returned");
    }, swapMs);
    return () => {
      stopMoving();
      stopTimer();
    };
  }, [phase, progress, swapMs]);

  const showMs = hasVideo && videoNoteAutoplay ? MOOD_VIDEO_SHOW_MAX_MS : MOOD_PHOTO_SHOW_MS;
  useEffect(() => {
    if (phase === "showing") return setTimer(() => send("playbackDone"), showMs);
  }, [phase, showMs]);

  return { phase, progress, send };
}
