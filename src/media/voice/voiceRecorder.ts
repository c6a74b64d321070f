// Voice messages: one recorder and one player for the whole app, and the arithmetic of their waveforms.

import { AudioRecorderPlayer, type RecorderSettings } from "../../platform/audio";
import { cacheDir } from "../../platform/files";
import { Permissions } from "../../platform/permissions";
import { uuid } from "../../platform/random";
import { askBeforeLeaving } from "../../platform/unsavedWork";
import { removeTemp } from "../mediaFiles";
import { requestPermission } from "../permissions";
import { keepSilent } from "../sound";
import { meteringToWave } from "./waveform";

export const MAX_RECORDING_MS = 600_000;
export const VOICE_WAVEFORM_BARS = 30;
/** Anything shorter is a slip of the finger. */
const MIN_RECORDING_MS = 1000;
const MIN_LEVELS_FOR_WAVEFORM = 4;

const SETTINGS: RecorderSettings = {
  source: "mic",
  container: "mp4",
  codec: "aac",
  sampleRate: 44100,
  channels: 1,
  bitRate: 64000,
};

/** Its file belongs to the caller, who sends or discards it. */
export interface VoiceRecording {
  path: string;
  durationMs: number;
  waveform?: number[];
}

export class MicrophoneDeniedError extends Error {
  readonly code = "MICROPHONE_PERMISSION_DENIED";

  constructor() {
    super("MICROPHONE_PERMISSION_DENIED");
  }
}

interface RunningRecording {
  path: string;
  positionMs: number;
  levelsDb: number[];
  endSilence(): void;
  stopListening(): void;
}

/** `hasStopped` is there once the recorder has stopped by itself. What was recorded until then can still be had. */
type ProgressListener = (positionMs: number, hasStopped?: true) => void;

let running: RunningRecording | undefined;
let progressListener: ProgressListener | undefined;

export async function requestMicrophonePermission(): Promise<boolean> {
  const status = await Permissions.check("RECORD_AUDIO");
  return (status === "denied" ? await requestPermission("RECORD_AUDIO") : status) === "granted";
}

export async function startRecording(): Promise<void> {
  if (!(await requestMicrophonePermission())) throw new MicrophoneDeniedError();
  // A thread lower in the stack may still be recording.
  await cancelRecording();
  const path = `${cacheDir}/voice-${uuid()}.m4a`;
  const endSilence = keepSilent();
  await AudioRecorderPlayer.startRecorder(path, SETTINGS, true).catch((error) => {
    endSilence();
    throw error;
  });
  const recording: RunningRecording = {
    path,
    positionMs: 0,
    levelsDb: [],
    endSilence,
    stopListening: AudioRecorderPlayer.addRecordListener((report) => {
      const { positionMs, meteringDb = Number.NaN, hasStopped } = report;
      recording.positionMs = positionMs;
      if (Number.isFinite(meteringDb)) recording.levelsDb.push(meteringDb);
      progressListener?.(positionMs, hasStopped);
    }),
  };
  running = recording;
}

/** There is one listener at a time: a new one replaces the last. */
export function subscribeRecordProgress(listener: ProgressListener): () => void {
  progressListener = listener;
  return () => {
    if (progressListener === listener) progressListener = undefined;
  };
}

/** Null for a recording too short to keep. After a failure, `cancelRecording` clears what is left. */
export async function stopRecording(): Promise<VoiceRecording | null> {
  const recording = running;
  if (!recording) return null;
  await askBeforeLeaving(AudioRecorderPlayer.stopRecorder());
  forget(recording);
  const { path, positionMs: durationMs, levelsDb } = recording;
  if (durationMs < MIN_RECORDING_MS) {
    await discardRecording(path);
    return null;
  }
  if (levelsDb.length < MIN_LEVELS_FOR_WAVEFORM) return { path, durationMs };
  return { path, durationMs, waveform: meteringToWave(levelsDb, VOICE_WAVEFORM_BARS) };
}

/** Never fails. */
export async function cancelRecording(): Promise<void> {
  const recording = running;
  if (!recording) return;
  forget(recording);
  await AudioRecorderPlayer.stopRecorder().catch((error) =>
    console.warn("[voice] запись не остановилась:", error),
  );
  await discardRecording(recording.path);
}

/** Never fails. */
export async function discardRecording(path: string): Promise<void> {
  await removeTemp(path);
}

function forget(recording: RunningRecording): void {
  recording.stopListening();
  recording.endSilence();
  if (running === recording) running = undefined;
}
