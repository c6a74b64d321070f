/*
 * Starts, resumes, pauses and seeks the one current message, and sets its speed. The message
 * itself lives in `currentPlayback`, and `releaseSound` on it tells these functions whether it is
 * sounding or paused. `play` has to obtain the sound before it touches the player.
 */
import { bestEffort } from "../../foundation/async/bestEffort";
import { AudioRecorderPlayer } from "../../platform/audio";
import { useMediaSettingsStore } from "../mediaSettingsStore";
import { takeSound } from "../sound";
import type { VoiceRate } from "../voiceRate";
import {
  currentPlayback,
  currentPlaybackKey,
  followPlayback,
  interruptPlayback,
  type Playback,
  replacePlayback,
} from "./currentPlayback";

/**
 * Resumes the message if it is the current one, else starts it. A file that does not play stays current. Answers false
 * while something is recorded, when nothing may play.
 */
export async function play(
  msgKey: string,
  path: string,
  onProgress: Playback["onProgress"],
  onEnd: Playback["onEnd"],
): Promise<boolean> {
  // The new callbacks are in place even if the sound is then refused, so a paused message reports
  // to the latest bubble.
  const held = followPlayback(msgKey, { onProgress, onEnd });
  if (held?.releaseSound) return true;
  const releaseSound = takeSound(interruptPlayback);
  if (!releaseSound) return false;
  if (held) {
    // Set before the wait, so a second call in the meantime returns early instead of taking the
    // sound again.
    held.releaseSound = releaseSound;
    await AudioRecorderPlayer.resumePlayer();
  } else {
    // Must precede `startPlayer`: it stops the player for the message before, which would
    // otherwise silence the new one.
    replacePlayback({ msgKey, path, releaseSound, onProgress, onEnd });
    await AudioRecorderPlayer.startPlayer(path);
  }
  // The player begins at the rate 1 by itself.
  if (useMediaSettingsStore.getState().voiceRate !== 1) applyRate();
  return true;
}

export function pausePlayback(): void {
  const playback = currentPlayback();
  playback?.releaseSound?.();
  // Cleared so that the player's own report of the pause does not release the sound a second time.
  if (playback) playback.releaseSound = undefined;
  bestEffort(AudioRecorderPlayer.pausePlayer(), "[voice] пауза не удалась:");
}

export function seekTo(msgKey: string, positionMs: number): void {
  if (currentPlaybackKey() !== msgKey) return;
  bestEffort(AudioRecorderPlayer.seekToPlayer(positionMs), "[voice] перемотка не удалась:");
}

export function setPlaybackRate(rate: VoiceRate): void {
  void useMediaSettingsStore.getState().setVoiceRate(rate);
  // Reads the rate back from the store without waiting for the call above. While paused it does
  // nothing.
  applyRate();
}

function applyRate(): void {
  if (!currentPlayback()?.releaseSound) return;
  const { voiceRate } = useMediaSettingsStore.getState();
  bestEffort(AudioRecorderPlayer.setPlaybackSpeed(voiceRate), "[voice] скорость не применилась:");
}
