import { useImperativeHandle } from "react";
import { View } from "react-native-web";
import type { CameraDevice, CameraHandle, CameraProps, CameraRecordingOptions } from "./cameraProps";

export const BOTH_CAMERAS: readonly CameraDevice[] = [
  { id: "front", position: "front" },
  { id: "back", position: "back" },
];

export const scriptedCamera: { devices: readonly CameraDevice[]; recording?: CameraRecordingOptions } = {
  devices: BOTH_CAMERAS,
};

const handle: CameraHandle = {
  startRecording(options) {
    scriptedCamera.recording = options;
  },
  async stopRecording() {},
  async cancelRecording() {
    scriptedCamera.recording = undefined;
  },
};

/** Node has no camera; a test delivers the recording, or its failure, itself. */
export function ScriptedCamera({ ref, style, isActive }: CameraProps) {
  useImperativeHandle(ref, () => handle, []);
  return <View style={style} testID={isActive ? "camera" : undefined} />;
}
