/*
 * Stands in for the camera in tests, which read and change the shared `scriptedCamera`. Starting a
 * recording only stores its options there, and the test calls their callbacks when it wants an
 * outcome. The state outlives the component, so tests share it until it is reset.
 */
import { useEffect, useEffectEvent, useImperativeHandle } from "react";
import { View } from "react-native-web";
import type { CameraDevice, CameraHandle, CameraProps, CameraRecordingOptions } from "./cameraProps";

export const BOTH_CAMERAS: readonly CameraDevice[] = [
  { id: "front", position: "front" },
  { id: "back", position: "back" },
];

interface CameraScript {
  devices: readonly CameraDevice[];
  isSlow: boolean;
  recording?: CameraRecordingOptions;
}

export const scriptedCamera: CameraScript = { devices: BOTH_CAMERAS, isSlow: false };

const handle: CameraHandle = {
  startRecording(options) {
    // Stopping leaves these options in place, so the test can still deliver the video afterwards;
    // cancelling removes them.
    scriptedCamera.recording = options;
  },
  async stopRecording() {},
  async cancelRecording() {
    scriptedCamera.recording = undefined;
  },
};

/** Node has no camera; a test delivers the recording, or its failure, itself. */
export function ScriptedCamera({ ref, style, isActive, onReadyChange }: CameraProps) {
  const tellReady = useEffectEvent((isReady: boolean) => onReadyChange?.(isReady));
  useEffect(() => {
    // `isSlow` is read only when this effect runs, so changing it later does not report the camera
    // as ready.
    if (isActive && !scriptedCamera.isSlow) tellReady(true);
  }, [isActive]);
  useImperativeHandle(ref, () => handle, []);
  return <View style={style} testID={isActive ? "camera" : undefined} />;
}
