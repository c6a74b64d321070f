/*
 * Takes a mood's video from its address to the end of its fade-out. The address leads to a file
 * from the shared cache; the file, together with view, focus and app state, decides whether
 * playback may run. Player callbacks, the timer and the ends of fades only send events to a
 * reducer, and one effect answers each new phase by moving the opacity, the scale and the player.
 */
import { useEffect, useEffectEvent, useReducer, useRef, useState } from "react";
import type { MoodRef } from "../../chatdata/directory/mood";
import { Animated } from "../../foundation/trackedToolkit";
import { setTimer } from "../../platform/clock";
import type { VideoViewHandle } from "../../platform/videoView";
import { buildMoodVideoUrl } from "../avatars/addresses";
import { useAvatarProvidersStore } from "../avatars/providersStore";
import { useDeviceCapabilities } from "../device/devicePerformance";
import { useAnimatedValue } from "../motion/animate";
import { moodTween, play } from "./moodTween";
import { MOOD_PLAYBACK_INITIAL, moodVideoPlaying, nextMoodPlayback } from "./playback";
import { MOOD_FADE_IN_MS, MOOD_FADE_OUT_MS, MOOD_HOLD_MS, MOOD_SCALE_FROM } from "./timing";
import { ensureMoodVideo } from "./videoCache";
import { useAppActive, useScreenFocused } from "./visibility";

/** Fetches a mood's video and plays it once each time that it comes into view. */
export function useMoodVideo(userId: string, mood: MoodRef, active: boolean, onPlaybackEnd?: () => void) {
  const { videoNoteAutoplay } = useDeviceCapabilities();
  const url = useAvatarProvidersStore(({ providers }) =>
    mood.hasVideo && videoNoteAutoplay ? buildMoodVideoUrl(providers, userId, mood.id) : null,
  );
  const [file, setFile] = useState<string | null>(null);
  const [{ phase }, send] = useReducer(nextMoodPlayback, MOOD_PLAYBACK_INITIAL);
  const opacity = useAnimatedValue(0);
  const scale = useAnimatedValue(MOOD_SCALE_FROM);
  const player = useRef<VideoViewHandle>(null);

  useEffect(() => {
    if (!url) return;
    // The download is shared and goes on after this effect ends, so an answer for an earlier mood
    // must be dropped here, or it would become the file of the next one.
    let isWanted = true;
    void ensureMoodVideo(url, userId, mood.id).then((fetched) => isWanted && setFile(fetched));
    return () => {
      isWanted = false;
      setFile(null);
      send("videoLost");
    };
  }, [url, userId, mood.id]);

  const isFocused = useScreenFocused();
  const isAppActive = useAppActive();
  const playable = file !== null && active && isFocused && isAppActive;
  useEffect(() => send(playable ? "start" : "stop"), [playable]);

  // As an effect event it sees the latest `playable` and callback without being a dependency, so a
  // new callback does not restart the fade-out. The caller is not told if the video has stopped
  // being playable by then.
  const finish = useEffectEvent(() => {
    send("fadeOutDone");
    if (playable) onPlaybackEnd?.();
  });
  useEffect(() => {
    if (phase === "idle" || phase === "holding") {
      opacity.setValue(0);
      scale.setValue(MOOD_SCALE_FROM);
      player.current?.seek(0);
    }
    // The returned cancel function runs when the phase changes, so a hold that was cut short sends
    // nothing.
    if (phase === "holding") return setTimer(() => send("holdElapsed"), MOOD_HOLD_MS);
    if (phase === "fadingIn") {
      const fades = [opacity, scale].map((value) => moodTween(value, 1, MOOD_FADE_IN_MS));
      return play(Animated.parallel(fades), () => send("fadeInDone"));
    }
    if (phase === "fadingOut") return play(moodTween(opacity, 0, MOOD_FADE_OUT_MS), finish);
  }, [phase, opacity, scale]);

  return {
    file,
    playable,
    layerStyle: { opacity, transform: [{ scale }] },
    playerProps: {
      ref: player,
      paused: !moodVideoPlaying(phase),
      onLoad: () => send("videoReady"),
      onReadyForDisplay: () => send("videoReady"),
      onEnd: () => send("ended"),
      // The address has not changed, so a file that fails to play is not fetched again until the
      // address, user or mood does.
      onError() {
        setFile(null);
        send("videoLost");
      },
    },
    replay() {
      if (phase === "idle" || phase === "fadingOut") send("start");
    },
  };
}
