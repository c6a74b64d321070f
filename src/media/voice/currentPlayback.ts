import { bestEffort } from "../../foundation/async/bestEffort";
import type { Stop } from "../../foundation/async/stop";
import { AudioRecorderPlayer } from "../../platform/audio";
import { takeSound } from "../sound";

/** The one voice or audio message that the player holds, be it paused. */
export interface Playback {
  /** The message's media address. */
  msgKey: string;
  path: string;
  /** There while it sounds. */
  releaseSound?: Stop;
  onProgress(positionMs: number, durationMs: number, isPlaying: boolean): void;
  /** It has finished, or something else has taken the sound. */
  onEnd(): void;
}

let current: { playback: Playback; stopListening(): void } | undefined;

export const currentPlayback = (): Playback | undefined => current?.playback;

export function currentPlaybackKey(): string | null {
  return current?.playback.msgKey ?? null;
}

/**
 * Hands the reports of a message that the player holds to the bubble that shows it now: the one that started it
 * may have scrolled away, and another have come in its place. Answers what the player holds of that message.
 */
export function followPlayback(
  msgKey: string,
  reports: Pick<Playback, "onProgress" | "onEnd">,
): Playback | undefined {
  const playback = currentPlayback();
  return playback?.msgKey === msgKey ? Object.assign(playback, reports) : undefined;
}

/** Ends the playback before, and hands the player's reports to this one from now on. */
export function replacePlayback(playback: Playback): void {
  interruptPlayback();
  const stopListening = AudioRecorderPlayer.addPlayListener(
    ({ positionMs, durationMs, finished, paused }) => {
      if (!finished) followKeys(playback, paused);
      playback.onProgress(positionMs, durationMs, playback.releaseSound !== undefined);
      if (finished) interruptPlayback();
    },
  );
  current = { playback, stopListening };
}

/** Headphones and keyboards have keys that pause and resume what the player holds. */
function followKeys(playback: Playback, paused: boolean): void {
  if (paused) {
    playback.releaseSound?.();
    playback.releaseSound = undefined;
  } else if (!playback.releaseSound) {
    playback.releaseSound = takeSound(interruptPlayback);
    if (!playback.releaseSound) bestEffort(AudioRecorderPlayer.pausePlayer(), "[voice] пауза не удалась:");
  }
}

/** Does not call `onEnd`. */
export function stopPlayback(): void {
  if (!current) return;
  current.stopListening();
  current.playback.releaseSound?.();
  current = undefined;
  bestEffort(AudioRecorderPlayer.stopPlayer(), "[voice] плеер не остановился:");
}

export function interruptPlayback(): void {
  const playback = currentPlayback();
  stopPlayback();
  playback?.onEnd();
}

/** A deleted message has no bubble left that could stop it. The path is that of its file, or of a folder above. */
export function endPlaybackFrom(path: string): void {
  if (`${currentPlayback()?.path}/`.startsWith(`${path}/`)) interruptPlayback();
}
