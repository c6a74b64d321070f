/*
 * Holds the limits of video notes and mood videos, and the pure decisions built on them: which
 * controls the recorder offers, which note of a thread plays by itself, when a preview repeats,
 * and how large the picture is. Nothing is kept between calls, so callers pass in the state, the
 * times and the sizes.
 */
import { type ChatMessage, mediaAddress } from "../../chatdata/model/message";
import type { ThreadItem } from "../../chatdata/thread/threadItems";
import { clampFraction } from "../../uikit/indicators/fraction";

export const VIDEO_NOTE_MAX_MS = 60_000;
export const VIDEO_NOTE_MIN_MS = 1000;
export const VIDEO_NOTE_SIDE = 640;
/** Bit rates are in bit/s. The camera records at a higher one, because the crop encodes once more. */
export const VIDEO_NOTE_BITRATE = 2_500_000;
export const VIDEO_NOTE_RECORD_BITRATE = 5_000_000;
export const VIDEO_NOTE_CAPTURE = { width: 720, height: 960 } as const;
export const VIDEO_NOTE_VIEWER_MARGIN = 16;

export const MOOD_VIDEO_MAX_MS = 5000;
export const MOOD_VIDEO_MIN_MS = 1500;
export const MOOD_VIDEO_SIDE = 480;
export const MOOD_VIDEO_BITRATE = 700_000;

/** A review that was left alone must not play on until the battery is empty. */
export const PREVIEW_MAX_LOOPS = 10;
export const PREVIEW_MAX_MS = 600_000;

/** "preparing" lasts from the stop until the clip is cropped. */
export type RecorderState = "idle" | "recording" | "preparing" | "review" | "sending";

export interface RecorderControls {
  main?: "start" | "stop";
  send: boolean;
  flip: boolean;
}

/**
 * States without an entry give `main` the value undefined, so there is neither start nor stop
 * while preparing, reviewing or sending.
 */
const MAIN_CONTROLS: Partial<Record<RecorderState, "start" | "stop">> = { idle: "start", recording: "stop" };

export const videoNoteKey = mediaAddress;

export function isVideoNotePlayable({ kind, deleted, media, mediaState, mediaPath }: ChatMessage): boolean {
  const isNote = kind === "media" && !deleted && media?.mediaKind === "videoNote";
  // The state alone is not enough: a note without a path, or with an empty one, does not count as
  // playable.
  return isNote && (mediaState === "local" || mediaState === "downloaded") && !!mediaPath;
}

export function pickAutoplayNote(items: readonly ThreadItem[]): string | null {
  // The first playable note in the order of the list wins, and later ones are not looked at.
  for (const item of items) {
    if (item.type === "msg" && isVideoNotePlayable(item.m)) return videoNoteKey(item.m);
  }
  return null;
}

export function recordProgress(elapsedMs: number, maxMs = VIDEO_NOTE_MAX_MS): number {
  return clampFraction(elapsedMs / maxMs);
}

export function recorderControls(state: RecorderState): RecorderControls {
  return { main: MAIN_CONTROLS[state], send: state === "review", flip: state === "idle" };
}

export function shouldReplay(loops: number, elapsedMs: number): boolean {
  // Either limit ends the replay. A clip of 5 s reaches ten loops after about 50 s, while one of
  // 60 s reaches both limits together.
  return loops < PREVIEW_MAX_LOOPS && elapsedMs < PREVIEW_MAX_MS;
}

export function videoNoteViewerSize({ w, h }: { w: number; h: number }, margin = VIDEO_NOTE_VIEWER_MARGIN) {
  // The margin is taken off both sides: 360 by 640 with a margin of 16 gives 328. Without the
  // lower bound, a window narrower than two margins would give a negative size.
  return Math.max(0, Math.floor(Math.min(w, h) - 2 * margin));
}

export function centerSquare(width: number, height: number): { x: number; y: number; side: number } {
  const side = Math.min(width, height);
  // For 720 by 960 this gives side 720, x 0 and y 120. Rounding down keeps the offsets whole when
  // the difference is odd.
  return { x: Math.floor((width - side) / 2), y: Math.floor((height - side) / 2), side };
}
