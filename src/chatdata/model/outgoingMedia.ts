import type { MediaKind } from "../../content/envelope/payloads";

/** What the picker, the editor or the recorder knew of the source. */
export interface MediaPick {
  mime: string;
  width?: number;
  height?: number;
  fileName?: string;
  durationMs?: number;
  waveform?: number[];
  /** The source belongs to the queue, which deletes it once it is copied. */
  tempSource?: true;
  videoTranscode?: "compress" | "original";
}

export interface PreparedMedia {
  /** The plaintext copy in the conversation's media directory. */
  localPath: string;
  thumbPath?: string;
  blurhash?: string;
  width?: number;
  height?: number;
  durationMs?: number;
  waveform?: number[];
  mime: string;
  /** Bytes of the plaintext file. */
  size: number;
}

export type OutgoingStage = "queued" | "ready" | "uploaded" | "failed";

/** One item of the persistent send queue; its message has the same `msgId`. */
export interface OutgoingMediaRow {
  msgId: string;
  conversationId: string;
  groupId: string | null;
  /** The place within the group, from 0. */
  position: number;
  enqueuedAt: number;
  mediaKind: MediaKind;
  srcPath: string;
  pick: MediaPick;
  prepared: PreparedMedia | null;
  stage: OutgoingStage;
  /** Where a failed row goes on when it is retried. */
  resumeStage: OutgoingStage | null;
  paused: boolean;
  /** The same on every attempt, so that the server knows a repeated upload. */
  randomId: string;
  thumbRandomId: string | null;
  attempts: number;
  nextAttemptAt: number | null;
  lastProgressAt: number;
  lastError: string | null;
}
