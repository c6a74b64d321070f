import { bestEffort } from "../../foundation/async/bestEffort";
import { AudioRecorderPlayer } from "../../platform/audio";
import { useMediaSettingsStore } from "../mediaSettingsStore";
import { useVideoNotePlaybackStore } from "../videoNote/playbackStore";
import type { VoiceRate } from "../voiceRate";
import {
  currentPlayback,
  currentPlaybackKey,
  followPlayback,
  type Playback,
  replacePlayback,
} from "./currentPlayback";

/** Resumes the message if it is the current one, else starts it. A file that does not play stays current. */
export async function play(
  msgKey: string,
  path: string,
  onProgress: Playback["onProgress"],
  onEnd: Playback["onEnd"],
): Promise<void> {
  useVideoNotePlaybackStore.getState().stopSound();
  const held = followPlayback(msgKey, { onProgress, onEnd });
  if (held) {
    held.paused = false;
    await AudioRecorderPlayer.resumePlayer();
  } else {
    replacePlayback({ msgKey, paused: false, onProgress, onEnd });
    await AudioRecorderPlayer.startPlayer(path);
  }
  // The player begins at the rate 1 by itself.
  if (useMediaSettingsStore.getState().voiceRate !== 1) applyRate();
}

export function pausePlayback(): void {
  const playback = currentPlayback();
  if (playback) playback.paused = true;
  bestEffort(AudioRecorderPlayer.pausePlayer(), "[voice] пауза не удалась:");
}

export function seekTo(msgKey: string, positionMs: number): void {
  if (currentPlaybackKey() !== msgKey) return;
  bestEffort(AudioRecorderPlayer.seekToPlayer(positionMs), "[voice] перемотка не удалась:");
}

export function setPlaybackRate(rate: VoiceRate): void {
  void useMediaSettingsStore.getState().setVoiceRate(rate);
  applyRate();
}

function applyRate(): void {
  if (currentPlayback()?.paused !== false) return;
  const { voiceRate } = useMediaSettingsStore.getState();
  bestEffort(AudioRecorderPlayer.setPlaybackSpeed(voiceRate), "[voice] скорость не применилась:");
}
