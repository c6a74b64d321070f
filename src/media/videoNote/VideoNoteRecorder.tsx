// Round video notes and square mood videos: filming, cropping and reviewing them, and which note plays.

import { type ReactNode, useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from "react";
import { formatMediaDuration } from "../../foundation/format/durations";
import { t } from "../../foundation/i18n/translate";
import { fontSize, spacing } from "../../foundation/theme";
import { ActivityIndicator, AppState, StyleSheet, Text, View } from "../../foundation/trackedToolkit";
import { type CameraDevice, type CameraHandle, CameraView, useCameraDevice } from "../../platform/camera";
import { keepOwnScale } from "../../platform/ownScale";
import { useSafeAreaInsets } from "../../platform/safeArea";
import { useStore } from "../../platform/store";
import { GlyphButton } from "../../uikit/buttons/GlyphButton";
import { AppModal } from "../../uikit/modals/AppModal";
import { IconCameraFlip } from "../../uikit/UiKit";
import { onCallBegins } from "../giveWay";
import { CaptureWindow } from "./CaptureWindow";
import { ClipPreview } from "./ClipPreview";
import { RecorderBar } from "./RecorderBar";
import {
  createRecorderSession,
  RECORDER_MODES,
  type RecorderMode,
  type VideoNoteClip,
} from "./recorderSession";
import { recorderControls, recordProgress, VIDEO_NOTE_CAPTURE } from "./videoNoteRules";

export interface VideoNoteRecorderProps {
  visible: boolean;
  onClose(): void;
  /** Once it has succeeded, the clip's file is the caller's. */
  onSend(clip: VideoNoteClip): unknown;
  /**
   * Told true when filming begins and false when it ends, also when the recorder goes away in the
   * middle of it.
   */
  onRecordingChange?(recording: boolean): void;
  mode?: RecorderMode;
  moodKind?: string;
  /** Lies over the camera while a mood of a known kind is filmed. */
  moodHint?: ReactNode;
}

const CAMERA_FORMAT = { ...VIDEO_NOTE_CAPTURE, fps: 30 };

/**
 * The inner recorder is mounted only while visible, so hiding it ends its session, and the next
 * showing starts with fresh state: front camera, no clip, not interrupted.
 */
export function VideoNoteRecorder({ visible, ...props }: VideoNoteRecorderProps) {
  return (
    <AppModal
      visible={visible}
      onRequestClose={props.onClose}
      transparent
      label={t("chats.attach.cameraVideo")}
    >
      <View style={styles.ground}>{visible && <OpenRecorder {...props} />}</View>
    </AppModal>
  );
}

function OpenRecorder({ mode = "note", ...props }: Omit<VideoNoteRecorderProps, "visible">) {
  const { state, elapsedMs, clip, start, stop, send } = useRecorderSession(mode, props.onRecordingChange);
  const [position, setPosition] = useState<CameraDevice["position"]>("front");
  const device = useCameraDevice(position);
  const camera = useRef<CameraHandle>(null);
  // Stays false until the camera view reports ready; together with the device it decides whether
  // filming may start.
  const [isCameraReady, setCameraReady] = useState(false);
  const { top } = useSafeAreaInsets();

  const { maxMs, hasSound, sendLabel } = RECORDER_MODES[mode];
  const controls = recorderControls(state);
  const isRecording = state === "recording";
  // A note never gets a mood's frame or hint, even when a kind is passed along.
  const moodKind = mode === "mood" ? props.moodKind : undefined;

  useLayoutEffect(keepOwnScale, []);
  // Remembered for the review: a clip whose filming was cut short by a call is shown paused and
  // does not play into the call.
  const [wasInterrupted, setInterrupted] = useState(false);
  // An effect event, because the subscription is made once but must see the state of the moment.
  // In idle nothing is lost by closing; in other states `stop` ends a running recording and does
  // nothing if there is none, so a clip in crop or review survives the call.
  const giveWay = useEffectEvent(() => {
    setInterrupted(true);
    if (state === "idle") props.onClose();
    else stop();
  });
  useEffect(() => onCallBegins(() => giveWay()), []);

  async function sendAndClose() {
    // The answer is false when there was no clip to send or the recorder was closed meanwhile, so
    // `onClose` is not called a second time.
    if (await send(props.onSend)) props.onClose();
  }

  return (
    <>
      <CaptureWindow
        mode={mode}
        moodKind={moodKind}
        progress={isRecording ? recordProgress(elapsedMs, maxMs) : undefined}
        below={
          <>
            {isRecording && <Timer elapsedMs={elapsedMs} maxMs={maxMs} />}
            {(state === "preparing" || state === "sending") && <Preparing />}
          </>
        }
      >
        {!device && <Text style={styles.text}>{t("videoNote.noCamera")}</Text>}
        {/* In the window it shows exactly the square that will be cut out. */}
        {device && !clip && (
          <CameraView
            ref={camera}
            device={device}
            isActive={state === "idle" || isRecording}
            video
            audio={hasSound}
            format={CAMERA_FORMAT}
            style={StyleSheet.absoluteFill}
            onReadyChange={setCameraReady}
          />
        )}
        {clip && <ClipPreview path={clip.path} startsPaused={wasInterrupted} held={state === "sending"} />}
      </CaptureWindow>
      {moodKind !== undefined && props.moodHint}
      {controls.flip && (
        <View style={[styles.flip, { top: top + spacing.lg }]}>
          <GlyphButton
            Icon={IconCameraFlip}
            label={t("videoNote.flip")}
            color="#fff"
            size={28}
            onPress={() => setPosition(position === "front" ? "back" : "front")}
          />
        </View>
      )}
      <RecorderBar
        controls={controls}
        canStart={device !== undefined && isCameraReady}
        sendLabel={t(sendLabel)}
        onCancel={props.onClose}
        onStart={() => camera.current && start(camera.current)}
        onStop={stop}
        onSend={() => void sendAndClose()}
      />
    </>
  );
}

function useRecorderSession(
  mode: RecorderMode,
  onRecordingChange: ((recording: boolean) => void) | undefined,
) {
  const [store] = useState(() => createRecorderSession(mode));
  const session = useStore(store);
  const { open, stop } = session;
  const isRecording = session.state === "recording";
  // Lets the caller pass a new function on every render without restarting the effect below, which
  // would report an end and a new start in mid-recording.
  const tell = useEffectEvent((recording: boolean) => onRecordingChange?.(recording));

  // `open` answers the function that closes the session, and React calls it as the cleanup on
  // unmount.
  useEffect(open, [open]);

  // Bound to the recording itself: whether it ends by the button, the limit, an error or
  // unmounting, the cleanup removes the listener and tells the caller that it is over.
  useEffect(() => {
    if (!isRecording) return;
    tell(true);
    // Leaving the foreground stops the recording but does not drop it: what was filmed so far goes
    // on to the crop.
    const subscription = AppState.addEventListener("change", (state) => state !== "active" && stop());
    return () => {
      subscription.remove();
      tell(false);
    };
  }, [isRecording, stop]);

  return session;
}

function Timer({ elapsedMs, maxMs }: { elapsedMs: number; maxMs: number }) {
  return (
    <Text role="timer" style={[styles.text, styles.digits]}>
      {`${formatMediaDuration(elapsedMs)} / ${formatMediaDuration(maxMs)}`}
    </Text>
  );
}

function Preparing() {
  return (
    <View style={styles.preparing}>
      <ActivityIndicator color="#fff" aria-hidden />
      <Text style={styles.text}>{t("videoNote.preparing")}</Text>
    </View>
  );
}

const styles = StyleSheet.create({
  ground: { flex: 1, overflow: "hidden", backgroundColor: "#000" },
  flip: { position: "absolute", right: spacing.lg },
  text: { color: "#fff", fontSize: fontSize.md, textAlign: "center" },
  digits: { fontVariant: ["tabular-nums"] },
  preparing: { flexDirection: "row", alignItems: "center", gap: spacing.sm },
});
