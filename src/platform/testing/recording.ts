/*
 * Lets a test play the part of the microphone, the speaker and the camera. The controls write to
 * shared scripted objects or read what was left in them, and playback reports and camera results
 * go out through `rendered`, so that components have caught up when a control returns. These
 * objects outlive a single test, which is why the reset puts each of them back.
 */
import { scriptedPlayReports, scriptedSpeaker } from "../internal/playback/scriptedPlayer";
import type { CameraDevice, CameraRecording } from "../internal/recording/cameraProps";
import { BOTH_CAMERAS, scriptedCamera } from "../internal/recording/ScriptedCamera";
import { type ScriptedRecording, scriptedMicrophone } from "../internal/recording/scriptedRecorder";
import { rendered } from "./rendered";

export const recordingControls = {
  audio: {
    /** What the recordings from now on report. */
    recording(script: ScriptedRecording): void {
      scriptedMicrophone.script = script;
    },
    get isRecording() {
      return scriptedMicrophone.running !== undefined;
    },
    get playing() {
      return scriptedSpeaker.playing;
    },
    reach(positionMs: number, durationMs: number): void {
      // With nothing playing, the report says paused.
      const { paused = true } = scriptedSpeaker.playing ?? {};
      rendered(() => scriptedPlayReports.emit({ positionMs, durationMs, finished: false, paused }));
    },
    /** The one that pauses and resumes, on headphones or a keyboard. */
    pressKey(): void {
      const { playing } = scriptedSpeaker;
      // Must come before `reach`, which reads `paused` from here: a sound that plays is replaced
      // by a paused copy, and the report then carries `paused: true`.
      if (playing) scriptedSpeaker.playing = { ...playing, paused: !playing.paused };
      recordingControls.audio.reach(0, 0);
    },
    finish(): void {
      rendered(() =>
        scriptedPlayReports.emit({ positionMs: 0, durationMs: 0, finished: true, paused: true }),
      );
    },
  },

  camera: {
    set devices(devices: readonly CameraDevice[]) {
      scriptedCamera.devices = devices;
    },
    /** It does not open during the test. */
    set isSlow(isSlow: boolean) {
      scriptedCamera.isSlow = isSlow;
    },
    finish: (video: CameraRecording) => rendered(() => scriptedCamera.recording?.onRecordingFinished(video)),
    fail: (error: Error) => rendered(() => scriptedCamera.recording?.onRecordingError(error)),
  },
};

export function resetRecording(): void {
  // Needs `running`, so it comes before the line that clears it.
  scriptedMicrophone.running?.stopReports();
  scriptedMicrophone.running = undefined;
  scriptedMicrophone.script = undefined;
  scriptedSpeaker.playing = undefined;
  scriptedCamera.devices = BOTH_CAMERAS;
  scriptedCamera.isSlow = false;
  scriptedCamera.recording = undefined;
}
