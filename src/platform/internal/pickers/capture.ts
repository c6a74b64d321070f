import { now } from "../../clock";

export type CaptureKind = "photo" | "video";
export type Facing = "environment" | "user";

/** Chromium on Linux has no AAC encoder. The second is for browsers that know no Opus in MP4. */
const RECORDING_TYPES = ["video/mp4;codecs=avc1.42E01E,opus", "video/mp4"];
const PHOTO_QUALITY = 0.95;
/** The camera gives what comes closest. */
const IDEAL_WIDTH = { photo: 4096, video: 1280, scan: 1280 };

/** A refused microphone makes a silent video. */
export async function openCamera(kind: CaptureKind | "scan", facingMode: Facing): Promise<MediaStream> {
  const open = (audio: boolean) =>
    navigator.mediaDevices.getUserMedia({
      audio,
      video: { facingMode, width: { ideal: IDEAL_WIDTH[kind] } },
    });
  return kind === "video" ? open(true).catch(() => open(false)) : open(false);
}

export function closeCamera(stream: MediaStream): void {
  for (const track of stream.getTracks()) track.stop();
}

export async function hasSeveralCameras(): Promise<boolean> {
  const devices = await navigator.mediaDevices.enumerateDevices();
  return devices.filter(({ kind }) => kind === "videoinput").length > 1;
}

export async function snap(view: HTMLVideoElement): Promise<File> {
  const canvas = new OffscreenCanvas(view.videoWidth, view.videoHeight);
  canvas.getContext("2d")?.drawImage(view, 0, 0);
  const jpeg = await canvas.convertToBlob({ type: "image/jpeg", quality: PHOTO_QUALITY });
  return new File([jpeg], `photo-${now()}.jpg`, { type: "image/jpeg" });
}

/** The recording also ends when the camera is closed. */
export function record(stream: MediaStream): { file: Promise<File>; stop(): void } {
  const mimeType = RECORDING_TYPES.find((type) => MediaRecorder.isTypeSupported(type));
  const recorder = new MediaRecorder(stream, { mimeType });
  const pieces: Blob[] = [];
  const file = new Promise<File>((resolve, reject) => {
    recorder.ondataavailable = ({ data }) => pieces.push(data);
    recorder.onerror = () => reject(new Error("The recording broke off."));
    recorder.onstop = () => resolve(new File(pieces, `video-${now()}.mp4`, { type: recorder.mimeType }));
  });
  recorder.start();
  return { file, stop: () => recorder.stop() };
}
