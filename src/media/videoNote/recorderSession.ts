/*
 * Runs one recording from the camera to the hand-over as a small state machine: idle, recording,
 * preparing while the file is finished and cropped, review, sending. A clip that is too short, or
 * a failure before review, leads back to idle. The camera answers through callbacks and the crop
 * takes time, so results may arrive after the closing; the shared `isOpen` then decides whether
 * they are shown or deleted. `open` has to come first, since without it a finished clip is thrown
 * away.
 */
import { bestEffort } from "../../foundation/async/bestEffort";
import { alertFailure } from "../../foundation/errors/alertFailure";
import { t } from "../../foundation/i18n/translate";
import type { CameraHandle, CameraRecording } from "../../platform/camera";
import { now, setRepeating } from "../../platform/clock";
import { create } from "../../platform/store";
import { keepSilent } from "../sound";
import {
  clearVideoNoteRecordings,
  cropMoodVideo,
  cropVideoNote,
  discardVideoNoteFile,
  prepareVideoNoteRecordDir,
} from "./videoNoteFiles";
import {
  MOOD_VIDEO_MAX_MS,
  MOOD_VIDEO_MIN_MS,
  type RecorderState,
  VIDEO_NOTE_MAX_MS,
  VIDEO_NOTE_MIN_MS,
  VIDEO_NOTE_RECORD_BITRATE,
} from "./videoNoteRules";

export const RECORDER_MODES = {
  note: {
    maxMs: VIDEO_NOTE_MAX_MS,
    minMs: VIDEO_NOTE_MIN_MS,
    crop: cropVideoNote,
    hasSound: true,
    sendLabel: "videoNote.send",
  },
  mood: {
    maxMs: MOOD_VIDEO_MAX_MS,
    minMs: MOOD_VIDEO_MIN_MS,
    crop: cropMoodVideo,
    hasSound: false,
    sendLabel: "mood.useThis",
  },
} as const;

export type RecorderMode = keyof typeof RECORDER_MODES;

export interface VideoNoteClip {
  path: string;
  durationMs: number;
  /** Pixels. */
  side: number;
}

export interface RecorderSession {
  state: RecorderState;
  elapsedMs: number;
  clip?: VideoNoteClip;
  /** Answers the function that ends the session, and with it deletes all that was not handed over. */
  open(): () => void;
  start(camera: CameraHandle): void;
  stop(): void;
  /** Never fails. Answers whether it is now for the caller to close the recorder. */
  send(onSend: (clip: VideoNoteClip) => unknown): Promise<boolean>;
}

const TICK_MS = 100;
/**
 * `clip` is named although it is undefined: setting these values merges them into the store, and
 * an omitted key would leave the old clip there.
 */
const IDLE = { state: "idle", elapsedMs: 0, clip: undefined } as const;

/**
 * One showing of the recorder. Each showing has a session of its own, so a result that comes after its
 * end can reach no later one: it only deletes its file.
 */
export function createRecorderSession(mode: RecorderMode) {
  const { maxMs, minMs, crop } = RECORDER_MODES[mode];
  let isOpen = false;
  let directory: string | undefined;
  let filming: { camera: CameraHandle; stopTicker(): void; endSilence(): void } | undefined;

  return create<RecorderSession>()((set, get) => {
    // The stop button, the limit, the camera and the closing may all end a recording. `filming` is
    // emptied first, so just the first caller gets the camera, and ticker and silence are released
    // once.
    function endFilming(): CameraHandle | undefined {
      const ended = filming;
      filming = undefined;
      ended?.stopTicker();
      ended?.endSilence();
      return ended?.camera;
    }

    function fail(warning: string, error: unknown): void {
      if (!isOpen) return;
      console.warn(warning, error);
      alertFailure(error, t("videoNote.failed"));
      set(IDLE);
    }

    async function review(video: CameraRecording): Promise<void> {
      // A camera that is taken away ends its recording unasked.
      endFilming();
      set({ state: "preparing" });
      const filmedMs = Math.round(video.duration * 1000);
      try {
        const { path, side, durationMs } = await crop(video.path);
        const clip = { path, side, durationMs: durationMs || filmedMs };
        if (isOpen && clip.durationMs >= minMs) return set({ state: "review", clip });
        // Reached when the clip is too short or the recorder closed during the crop: nobody would
        // take the file over, so it goes now.
        await discardVideoNoteFile(path);
        set(IDLE);
      } catch (error) {
        // A double tap on the button leaves a file without a frame, which is too short, not broken.
        if (filmedMs < minMs) set(IDLE);
        else fail("[videoNote] обрезка не удалась:", error);
      }
    }

    async function close(): Promise<void> {
      isOpen = false;
      // In review the clip is still the session's to delete; in sending it is left to `send`,
      // since the caller may already be using the file.
      const { state, clip } = get();
      const cancelling = endFilming()?.cancelRecording();
      if (state === "review") void discardVideoNoteFile(clip?.path);
      // The recordings are cleared only after the cancel has settled, and a cancel that fails must
      // not prevent the clearing.
      await Promise.allSettled([cancelling]);
      await clearVideoNoteRecordings();
    }

    return {
      ...IDLE,

      open() {
        isOpen = true;
        void prepareVideoNoteRecordDir().then((prepared) => {
          directory = prepared;
        });
        return () => void close();
      },

      start(camera) {
        if (get().state !== "idle") return;
        const startedAt = now();
        const stopTicker = setRepeating(() => {
          // Capped, since a tick can come late: at 5040 ms of a 5000 ms mood the timer shows 5000
          // and the limit is met.
          set({ elapsedMs: Math.min(now() - startedAt, maxMs) });
          if (get().elapsedMs >= maxMs) get().stop();
        }, TICK_MS);
        filming = { camera, stopTicker, endSilence: keepSilent() };
        set({ state: "recording", elapsedMs: 0 });
        camera.startRecording({
          path: directory,
          fileType: "mp4",
          videoCodec: "h264",
          videoBitRate: VIDEO_NOTE_RECORD_BITRATE / 1_000_000,
          onRecordingFinished: (video) => void review(video),
          onRecordingError(error) {
            endFilming();
            if (isOpen) void clearVideoNoteRecordings();
            fail("[videoNote] запись не удалась:", error);
          },
        });
      },

      stop() {
        const camera = endFilming();
        // Nothing is being filmed, as before the start or after the limit. Otherwise the clip
        // comes later, through `onRecordingFinished`.
        if (!camera) return;
        set({ state: "preparing" });
        bestEffort(camera.stopRecording(), "[videoNote] stop:");
      },

      async send(onSend) {
        const { state, clip } = get();
        if (state !== "review" || !clip) return false;
        // Leaving review at once makes a second tap answer false, so the clip is not handed over
        // twice.
        set({ state: "sending" });
        try {
          await onSend(clip);
        } catch (error) {
          console.warn("[videoNote] отправка не удалась:", error);
          await discardVideoNoteFile(clip.path);
        }
        // A failed hand-over gives the same answer: its file has been discarded, so there is
        // nothing left to review and the recorder closes.
        return isOpen;
      },
    };
  });
}
