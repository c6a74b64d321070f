import type { RefAttributes } from "react";
import type { StyleProp, ViewStyle } from "react-native";
import { uuid } from "../../random";
import { cacheDir } from "../files/paths";

export interface CameraDevice {
  id: string;
  position: "front" | "back";
}

export interface CameraRecording {
  path: string;
  /** Seconds. */
  duration: number;
}

export interface CameraRecordingOptions {
  /** The directory that the file is written into. */
  path?: string;
  fileType: "mp4";
  videoCodec: "h264";
  /** Mbit/s. */
  videoBitRate: number;
  /** May come after the view has gone. */
  onRecordingFinished(video: CameraRecording): void;
  onRecordingError(error: Error): void;
}

export interface CameraHandle {
  startRecording(options: CameraRecordingOptions): void;
  stopRecording(): Promise<void>;
  /** Leaves no file, and calls neither of the recording's callbacks. */
  cancelRecording(): Promise<void>;
}

export interface CameraViewProps {
  device: CameraDevice;
  isActive: boolean;
  video: true;
  audio: boolean;
  format: { width: number; height: number; fps: number };
  style?: StyleProp<ViewStyle>;
  /** False while it opens. One that did not open is ready too: its recording fails, and says why. */
  onReadyChange?(isReady: boolean): void;
}

export type CameraProps = CameraViewProps & RefAttributes<CameraHandle>;

export function newRecordingPath({ path = cacheDir, fileType }: CameraRecordingOptions): string {
  return `${path}/${uuid()}.${fileType}`;
}
