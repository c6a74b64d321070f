import type { CallSnapshot } from "../conference/snapshot";

/** A camera that is switched off and on again, or flipped, must not switch audio-only mode on and off with it. */
export const AUDIO_ONLY_ENTER_DELAY_MS = 600;

export type CameraStep = "muteCamera" | "leaveAudioOnly" | "unmuteCamera";
type Cameras = Pick<CallSnapshot, "camera" | "remoteVideo" | "audioOnly">;

export const isMyCameraOn = ({ camera }: Cameras) => camera === "on" || camera === "pending";

export function callView(snapshot: Cameras): "video" | "equalizerWithSelf" | "equalizer" {
  if (snapshot.remoteVideo) return "video";
  return isMyCameraOn(snapshot) ? "equalizerWithSelf" : "equalizer";
}

export const wantAudioOnly = (snapshot: Cameras) => !isMyCameraOn(snapshot) && !snapshot.remoteVideo;

export function cameraToggleSteps(snapshot: Cameras): CameraStep[] {
  if (isMyCameraOn(snapshot)) return ["muteCamera"];
  return snapshot.audioOnly ? ["leaveAudioOnly", "unmuteCamera"] : ["unmuteCamera"];
}
