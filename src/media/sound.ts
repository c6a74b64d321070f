// Who has the sound: one thing plays at a time, and nothing while something is recorded.

import { useEffect, useEffectEvent } from "react";
import type { Stop } from "../foundation/async/stop";
import { alertError } from "../foundation/errors/alertFailure";
import { t } from "../foundation/i18n/translate";

let player: { end(): void } | undefined;
const recorders = new Set<object>();

/**
 * For what the user starts. Ends what sounded before. `end` is called when something else takes the sound, until the
 * returned function gives it back. Undefined while something is recorded, and then the user is told so.
 */
export function takeSound(end: () => void): Stop | undefined {
  if (recorders.size > 0) {
    alertError(t("chats.voice.noSoundWhileRecording"));
    return undefined;
  }
  endSound();
  const taken = { end };
  player = taken;
  return () => {
    if (player === taken) player = undefined;
  };
}

export function endSound(): void {
  const ended = player;
  player = undefined;
  ended?.end();
}

/** For a recording: ends what sounds, and lets nothing else begin until the returned function is called. */
export function keepSilent(): Stop {
  endSound();
  const recorder = {};
  recorders.add(recorder);
  return () => void recorders.delete(recorder);
}

/** Takes the sound for a video that plays. `pause` is called when it may not play, or not any longer. */
export function useVideoSound(isPlaying: boolean, pause: () => void): void {
  const onTaken = useEffectEvent(pause);
  useEffect(() => {
    if (!isPlaying) return;
    const release = takeSound(() => onTaken());
    if (!release) onTaken();
    return release;
  }, [isPlaying]);
}
