/*
 * Keeps the playback state of the one video on screen and ties it to the player. Events of the
 * player and presses on the controls both go through `change`, which merges a few fields into the
 * latest state, so updates that arrive together do not overwrite each other.
 */
import { useEffect, useEffectEvent, useRef, useState } from "react";
import { useVideoSound } from "../../media/sound";
import type { VideoViewHandle } from "../../platform/videoView";
import type { Box } from "../../platform/zoom";
import { stated } from "../media/mediaFacts";
import { enterVideoFullscreen, exitVideoFullscreen } from "./videoFullscreen";

/** Times are seconds. */
interface PlaybackState {
  paused: boolean;
  duration: number;
  position: number;
  fullscreen: boolean;
  /** The file does not play. */
  broken: boolean;
  frame?: Box;
}

export type PagePlayback = ReturnType<typeof usePagePlayback>;

const AT_REST: PlaybackState = { paused: true, duration: 0, position: 0, fullscreen: false, broken: false };

/** The video of the page on screen. Another page begins at rest. */
export function usePagePlayback(pageKey: string | undefined, statedFrame: Box | undefined) {
  const player = useRef<VideoViewHandle>(null);
  const [state, setState] = useState({ ...AT_REST, pageKey });
  // Resetting during render, not in an effect, keeps the old page's position from being shown on
  // the new one. The keys match afterwards, so it does not loop.
  if (state.pageKey !== pageKey) setState({ ...AT_REST, pageKey });
  const change = (fields: Partial<PlaybackState>) => setState((before) => ({ ...before, ...fields }));

  useVideoSound(!state.paused, () => change({ paused: true }));

  // As an effect event it reads the newest frame, yet a frame that arrives during fullscreen does
  // not run the effect again.
  const enterFullscreen = useEffectEvent(() => enterVideoFullscreen(statedFrame ?? state.frame));
  useEffect(() => {
    if (!state.fullscreen) return;
    enterFullscreen();
    return exitVideoFullscreen;
  }, [state.fullscreen]);

  function seek(position: number) {
    player.current?.seek(position);
    change({ position });
  }

  return {
    ...state,
    player,
    seek,
    // A broken video stays paused: with both flags true, `!true || true` is true.
    togglePaused: () => change({ paused: !state.paused || state.broken }),
    setFullscreen: (fullscreen: boolean) => change({ fullscreen }),
    events: {
      onVideoLoad: (duration: number, frame: Box | undefined) =>
        change({ duration: stated(duration) ?? 0, frame }),
      onVideoProgress: (position: number) => change({ position }),
      onVideoPausedChange: (paused: boolean) => change({ paused }),
      onVideoError: () => change({ paused: true, broken: true }),
      onVideoEnd() {
        change({ paused: true });
        // Rewinds the player too, so the next play starts from the beginning.
        seek(0);
      },
    },
  };
}
