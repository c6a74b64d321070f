import { PlatformError } from "../../nativeModule";
import { makeFile, saveBlob } from "../files/largeFiles";
import { runVideoJob } from "../video/runVideoJob";

export interface StreamRecording {
  /** Settles when the recorder has stopped, whether it was asked to or has lost its device. */
  ended: Promise<Blob>;
  stop(): void;
}

/** The recorder hands its data over in pieces of this length, which the browser may keep on disk. */
const PIECE_MS = 1000;

/** Records in the first of the types that this browser can write. */
export function recordStream(
  stream: MediaStream,
  mimeTypes: readonly string[],
  options: MediaRecorderOptions,
): StreamRecording {
  const mimeType = mimeTypes.find((type) => MediaRecorder.isTypeSupported(type));
  const recorder = new MediaRecorder(stream, { ...options, mimeType });
  const pieces: Blob[] = [];
  const ended = new Promise<Blob>((resolve, reject) => {
    recorder.ondataavailable = ({ data }) => pieces.push(data);
    recorder.onstop = () => resolve(new Blob(pieces, { type: recorder.mimeType }));
    recorder.onerror = ({ message }) => reject(new PlatformError("RECORDING_FAILED", message));
  });
  recorder.start(PIECE_MS);
  return { ended, stop: () => recorder.stop() };
}

/**
 * Firefox records WebM, which not every phone plays. Chromium's MP4 names no length, and in Firefox nobody could skip in
 * such a sound. A video is written anew before it is sent.
 */
export async function saveAsMp4(recording: Blob, path: string): Promise<void> {
  // A recorder that is stopped at once has written nothing, which cannot be converted.
  const isReady = recording.size === 0 || recording.type.startsWith("video/mp4");
  if (isReady) await saveBlob(recording, path);
  else await makeFile(path, (to) => runVideoJob("toMp4", { file: recording, to }));
}

/** Gives the devices back, which puts out the browser's recording light. */
export function releaseStream(stream: MediaStream): void {
  for (const track of stream.getTracks()) track.stop();
}
