/*
 * Plays the recorded clip over and over until a limit is reached, the app leaves the foreground,
 * the sound hook calls back or the user taps. These end in one paused flag, which also shows the
 * badge; a tap then starts a fresh round. The owner's hold stops the video as well but leaves that
 * flag alone.
 */
import { useEffect, useRef, useState } from "react";
import { t } from "../../foundation/i18n/translate";
import { AppState, Pressable, StyleSheet } from "../../foundation/trackedToolkit";
import { now } from "../../platform/clock";
import { VideoView, type VideoViewHandle } from "../../platform/videoView";
import { PlayBadge } from "../../uikit/UiKit";
import { useVideoSound } from "../sound";
import { shouldReplay } from "./videoNoteRules";

interface ClipPreviewProps {
  path: string;
  startsPaused: boolean;
  /** Stops the clip without the badge that offers to play. */
  held: boolean;
}

/** Loops the recorded clip for a while. */
export function ClipPreview({ path, startsPaused, held }: ClipPreviewProps) {
  const video = useRef<VideoViewHandle>(null);
  const run = useRef({ loops: 0, startedAt: now() });
  // The listener below hears only later changes, so a clip that opens in the background has to
  // start paused here.
  const [paused, setPaused] = useState(startsPaused || AppState.currentState !== "active");

  useEffect(() => {
    const subscription = AppState.addEventListener(
      "change",
      (state) => state !== "active" && setPaused(true),
    );
    return () => subscription.remove();
  }, []);

  useVideoSound(!paused && !held, () => setPaused(true));

  function replayOrRest() {
    run.current.loops += 1;
    if (shouldReplay(run.current.loops, now() - run.current.startedAt)) video.current?.seek(0);
    else setPaused(true);
  }

  function toggle() {
    setPaused(!paused);
    // `paused` is still the value from before the tap: a tap that pauses ends here, and one that
    // plays starts from the beginning with the count and the clock reset.
    if (!paused) return;
    run.current = { loops: 0, startedAt: now() };
    video.current?.seek(0);
  }

  return (
    <Pressable
      role="button"
      aria-label={t(paused ? "gallery.play" : "gallery.pause")}
      onPress={toggle}
      style={StyleSheet.absoluteFill}
    >
      <VideoView
        ref={video}
        source={path}
        paused={paused || held}
        resizeMode="cover"
        style={StyleSheet.absoluteFill}
        onPausedChange={setPaused}
        onEnd={replayOrRest}
        onError={() => setPaused(true)}
      />
      {paused && <PlayBadge />}
    </Pressable>
  );
}
