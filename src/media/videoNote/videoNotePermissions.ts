import { requestCameraPermission } from "../permissions";
import { requestMicrophonePermission } from "../voice/voiceRecorder";

/** Whoever refuses the camera is not asked for the microphone. */
export async function requestVideoNotePermissions(): Promise<boolean> {
  return (await requestCameraPermission()) && requestMicrophonePermission();
}
