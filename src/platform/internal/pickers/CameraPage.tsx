/*
 * Shows the camera in a modal page and hands over one photo or one film, or nothing if the user
 * leaves. An effect opens the stream for the chosen side, a second one puts it into the video
 * element, and the shutter stays disabled until that video plays. Pressing the shutter then either
 * takes a still from the video element or records the stream itself.
 */
import "./cameraPage.css";
import { useEffect, useRef, useState } from "react";
import { now, setRepeating } from "../../clock";
import { LiveVideo } from "../LiveVideo";
import { type PageProps, showPage, useModalFrame } from "../overlay/page";
import { texts } from "../texts";
import {
  type CaptureKind,
  closeCamera,
  type Facing,
  hasSeveralCameras,
  openCamera,
  record,
  snap,
} from "./capture";

/** Stands in for the phone's own camera app. */
export function showCameraPage(kind: CaptureKind): Promise<File | undefined> {
  return showPage<File>((props) => <CameraPage {...props} kind={kind} />);
}

function CameraPage({ kind, onDone, onError }: PageProps<File> & { kind: CaptureKind }) {
  const words = texts();
  const view = useRef<HTMLVideoElement>(null);
  const [facing, setFacing] = useState<Facing>("environment");
  const [live, setLive] = useState<{ stream: MediaStream; canFlip: boolean }>();
  const [isShowing, setShowing] = useState(false);
  // Set only while filming; it turns the shutter into a stop button and hides the one that flips.
  const [recording, setRecording] = useState<{ stop(): void }>();
  // What has been filmed until then is handed over.
  const frame = useModalFrame(onDone, () => (recording ? recording.stop() : onDone()));

  // The cleanup waits for the opening itself, not for `live`, so a stream that is granted only
  // after the page has closed or flipped is stopped too.
  useEffect(() => {
    const opening = openCamera(kind, facing);
    opening.then(async (stream) => setLive({ stream, canFlip: await hasSeveralCameras() })).catch(onError);
    return () => void opening.then(closeCamera, onError);
  }, [kind, facing, onError]);

  useEffect(() => {
    if (view.current && live) view.current.srcObject = live.stream;
  }, [live]);

  // A film takes two calls: the first starts it and waits for its file, the second only stops the
  // recorder. The file is then handed over by the first call.
  async function shoot() {
    if (recording) return recording.stop();
    if (!live || !view.current) return;
    if (kind === "photo") return onDone(await snap(view.current));
    const started = record(live.stream);
    setRecording(started);
    const file = await started.file;
    // A recording that is stopped before its first frame is empty.
    if (file.size > 0) onDone(file);
    else setRecording(undefined);
  }

  function flip() {
    // Disables the shutter until the other camera's picture plays; the changed `facing` makes the
    // effect close one stream and open the next.
    setShowing(false);
    setFacing(facing === "user" ? "environment" : "user");
  }

  const idleLabel = kind === "photo" ? words.cameraShoot : words.cameraStart;
  return (
    <dialog
      ref={frame}
      className="layer-frame camera"
      data-own-corners=""
      aria-label={words.camera}
      onClose={() => onDone()}
    >
      <LiveVideo ref={view} data-facing={facing} onPlaying={() => setShowing(true)} />
      {recording && <RecordingClock />}
      <div className="camera-controls">
        <button type="button" onClick={() => onDone()}>
          {words.cancel}
        </button>
        <button
          type="button"
          className="camera-shutter"
          data-state={recording ? "recording" : kind}
          aria-label={recording ? words.cameraStop : idleLabel}
          disabled={!isShowing}
          onClick={() => void shoot().catch(onError)}
        />
        {live?.canFlip && !recording && (
          <button type="button" onClick={flip}>
            {words.cameraFlip}
          </button>
        )}
      </div>
    </dialog>
  );
}

function RecordingClock() {
  const [seconds, setSeconds] = useState(0);
  useEffect(() => {
    // Time is measured from the start, not counted in ticks, so late ticks do not add up.
    const startedAt = now();
    return setRepeating(() => setSeconds(Math.round((now() - startedAt) / 1000)), 1000);
  }, []);
  // 65 seconds read "1:05".
  const clock = `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, "0")}`;
  return (
    <p role="timer" className="camera-clock">
      {clock}
    </p>
  );
}
