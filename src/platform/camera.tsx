import { type ComponentType, useEffect, useState } from "react";
import { BrowserCamera } from "./internal/recording/BrowserCamera";
import type { CameraDevice, CameraProps } from "./internal/recording/cameraProps";
import { BOTH_CAMERAS, ScriptedCamera, scriptedCamera } from "./internal/recording/ScriptedCamera";
import { isNode } from "./internal/runtime";

export type {
  CameraDevice,
  CameraHandle,
  CameraRecording,
  CameraViewProps,
} from "./internal/recording/cameraProps";

export const CameraView: ComponentType<CameraProps> = isNode ? ScriptedCamera : BrowserCamera;

/** A computer's only camera serves for both positions. */
export function useCameraDevice(position: CameraDevice["position"]): CameraDevice | undefined {
  // A camera is assumed until the browser has answered, so that no "no camera" note flashes by.
  const [hasCamera, setHasCamera] = useState(true);
  useEffect(() => {
    if (!isNode) void browserHasCamera().then(setHasCamera);
  }, []);
  const devices = isNode ? scriptedCamera.devices : BOTH_CAMERAS;
  return hasCamera ? devices.find((device) => device.position === position) : undefined;
}

async function browserHasCamera(): Promise<boolean> {
  const devices = await navigator.mediaDevices?.enumerateDevices().catch(() => []);
  return devices?.some(({ kind }) => kind === "videoinput") ?? false;
}
