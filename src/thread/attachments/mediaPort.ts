import type { ComponentType } from "react";
import type { ChatMessage, MessageRef } from "../../chatdata/model/message";
import type { MediaPick } from "../../chatdata/model/outgoingMedia";
import type { ThreadItem } from "../../chatdata/thread/threadItems";
import type { ContactCard, MediaKind, ReplyRef } from "../../content/envelope/payloads";
import type { RichTextValue } from "../../content/richText";
import type { PendingAttachment } from "../composer/pendingAttachment";

export interface MediaBatchItem {
  mediaKind: MediaKind;
  srcPath: string;
  pick: MediaPick;
}

export interface PickedAsset {
  uri?: string;
  type?: string;
  fileName?: string;
  width?: number;
  height?: number;
  /** Seconds. */
  duration?: number;
}

export interface PickResult {
  didCancel?: boolean;
  errorCode?: string;
  errorMessage?: string;
  assets?: PickedAsset[];
}

export type PhotoEditResult =
  | { kind: "reverted"; originalPath: string }
  | {
      kind: "edited";
      path: string;
      width: number;
      height: number;
      edit: NonNullable<PendingAttachment["edit"]>;
    };

export interface VideoNoteRecording {
  path: string;
  side: number;
  durationMs: number;
}

export interface MediaQueue {
  /** Answers the message that the rest of a long caption has to follow. */
  enqueueMediaBatch(
    conversationId: string,
    items: readonly MediaBatchItem[],
    options: { caption?: RichTextValue; replyTo?: ReplyRef; captionContinues: boolean },
  ): Promise<{ msgId: string; groupId: string } | undefined>;
  /** Never fails. */
  removeTemp(path: string): void;
}

export interface MediaSources {
  pickMedia(options: { mediaType: "mixed"; selectionLimit: number }): Promise<PickResult>;
  takePhoto(): Promise<PickResult>;
  takeVideo(): Promise<PickResult>;
  pickFileForSend(): Promise<PendingAttachment | undefined>;
  requestCameraPermission(): Promise<boolean>;
  isVideoNoteSupported(): boolean;
  requestVideoNotePermissions(): Promise<boolean>;
  /** Whether the video is beyond the bitrate that the account may send unchanged. */
  needsCompression(video: { sizeBytes: number; durationMs?: number }): boolean;
}

export interface VideoNotePlayback {
  /** The newest playable note among these rows plays muted by itself; without rows, none does. */
  autoplayAmong(visible: readonly ThreadItem[]): void;
  stopSound(): void;
}

interface Layer {
  visible: boolean;
  onClose(): void;
}

export interface MediaViews {
  /** Closes itself before it reports a choice. An entry without its callback is left out. */
  AttachSheet: ComponentType<
    Layer & {
      mediaOnly: boolean;
      onGallery(): void;
      onCameraPhoto(): void;
      onCameraVideo(): void;
      onFile(): void;
      onContact(): void;
      onVideoNote?(): void;
      onLocation?(): void;
    }
  >;
  PendingAttachmentsRow: ComponentType<{
    items: readonly PendingAttachment[];
    onRemove(index: number): void;
    onEdit(index: number): void;
  }>;
  PhotoEditor: ComponentType<{
    target: Pick<PendingAttachment, "srcPath" | "edit">;
    onDone(result: PhotoEditResult): void;
    onCancel(): void;
  }>;
  VideoNoteRecorder: ComponentType<
    Layer & { onSend(recording: VideoNoteRecording): void; onRecordingChange(recording: boolean): void }
  >;
  ContactPickSheet: ComponentType<Layer & { onPick(contact: ContactCard): void }>;
  MediaGallery: ComponentType<{
    conversationId: string;
    chatTitle: string;
    /** Undefined hides the gallery. */
    start: MessageRef | undefined;
    readOnly: boolean;
    onClose(): void;
    onReply(message: ChatMessage): void;
    onForward?(message: MessageRef): void;
    onShowInChat(message: MessageRef): void;
    onMentionPress(userId: string): void;
  }>;
}

/** Everything that a thread needs to send and show more than text. */
export interface ThreadMedia {
  queue: MediaQueue;
  sources: MediaSources;
  videoNotes: VideoNotePlayback;
  views: MediaViews;
}
