/*
 * Shows a live camera preview and records takes from the same stream. The effect opens the stream
 * and puts its promise in `opening`, which a take started through the ref then waits for. Each
 * take keeps its own state and reports through its options, so it can finish after the view has
 * gone. Releasing the stream ends the tracks that a running take records from.
 */
import { useEffect, useEffectEvent, useImperativeHandle, useRef } from "react";
import { View } from "react-native-web";
import { toPlatformError } from "../errors";
import { saveBlob } from "../files/largeFiles";
import { LiveVideo } from "../LiveVideo";
import { type CameraProps, type CameraRecordingOptions, newRecordingPath } from "./cameraProps";
import { recordStream, releaseStream, type StreamRecording } from "./streamRecording";

const SILENT_TYPES = ["video/mp4;codecs=avc1.42E01E", "video/mp4"];
const SOUNDING_TYPES = ["video/mp4;codecs=avc1.42E01E,opus", "video/mp4"];

type Take = ReturnType<typeof startTake>;

export function BrowserCamera({ ref, device, isActive, audio, format, style, onReadyChange }: CameraProps) {
  const preview = useRef<HTMLVideoElement>(null);
  const opening = useRef<Promise<MediaStream>>(undefined);
  const take = useRef<Take>(undefined);
  const { width, height, fps } = format;
  const isFront = device.position === "front";
  // Reads the latest callback without being a dependency, so a parent that passes a new function
  // does not reopen the camera.
  const tellReady = useEffectEvent((isReady: boolean) => onReadyChange?.(isReady));

  useEffect(() => {
    if (!isActive) return;
    const facingMode = isFront ? "user" : "environment";
    const stream = navigator.mediaDevices.getUserMedia({
      audio,
      video: { facingMode, width, height, frameRate: fps },
    });
    // `shown` never rejects: a failed opening becomes undefined, which still counts as ready and
    // leaves the cleanup nothing to release. The take waits for `stream` itself and so gets the
    // error.
    const shown = stream.then(
      (opened) => {
        if (preview.current && opening.current === stream) preview.current.srcObject = opened;
        return opened;
      },
      (error) => void console.warn("[camera] the camera did not open", error),
    );
    opening.current = stream;
    void shown.then(() => opening.current === stream && tellReady(true));
    return () => {
      // Cleared first, so a stream that arrives after this is neither shown nor reported as ready,
      // only released.
      opening.current = undefined;
      tellReady(false);
      void shown.then((opened) => opened && releaseStream(opened));
    };
  }, [isActive, isFront, audio, width, height, fps]);

  useImperativeHandle(
    ref,
    () => ({
      startRecording(options) {
        // With the camera off, the take gets a rejected promise and reports it through
        // `onRecordingError` like any other failure.
        take.current = startTake(opening.current ?? Promise.reject(new Error("The camera is off.")), options);
      },
      stopRecording: async () => take.current?.stop(),
      cancelRecording: async () => take.current?.cancel(),
    }),
    [],
  );

  return (
    <View style={[{ overflow: "hidden" }, style]} testID="camera">
      <LiveVideo
        ref={preview}
        // People expect to see themselves as in a mirror; the recording is not turned round.
        style={{ width: "100%", height: "100%", objectFit: "cover", scale: isFront ? "-1 1" : undefined }}
      />
    </View>
  );
}

/** One recording, which may be stopped or cancelled even before the camera has opened. */
function startTake(opening: Promise<MediaStream>, options: CameraRecordingOptions) {
  // Until the camera opens there is no recorder to stop, so the wish is noted here and `film`
  // looks at it later.
  const asked = { stop: false, cancel: false };
  let recording: StreamRecording | undefined;

  async function film() {
    const stream = await opening;
    const types = stream.getAudioTracks().length > 0 ? SOUNDING_TYPES : SILENT_TYPES;
    const startedAt = performance.now();
    // A take stopped before the camera opened gets no recorder and ends as an empty file. The bit
    // rate goes from Mbit/s to bit/s: 4 becomes 4,000,000.
    if (!asked.stop)
      recording = recordStream(stream, types, { videoBitsPerSecond: options.videoBitRate * 1e6 });
    const film = (await recording?.ended) ?? new Blob();
    const video = { path: newRecordingPath(options), duration: (performance.now() - startedAt) / 1000 };
    // Looked at before the file is written; the undefined result also keeps `onRecordingFinished`
    // from being called.
    if (asked.cancel) return undefined;
    // The app cuts a square out of it, and so makes an MP4 of whatever this browser records.
    await saveBlob(film, video.path);
    return video;
  }

  film().then(
    (video) => video && options.onRecordingFinished(video),
    (error) => asked.cancel || options.onRecordingError(toPlatformError(error, "RECORDING_FAILED")),
  );

  function stop(): void {
    asked.stop = true;
    recording?.stop();
  }

  function cancel(): void {
    asked.cancel = true;
    stop();
  }

  return { stop, cancel };
}
