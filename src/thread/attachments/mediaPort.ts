import type { ComponentType } from "react";
import type { ChatMessage, MessageRef } from "../../chatdata/model/message";
import type { ThreadItem } from "../../chatdata/thread/threadItems";
import type { ContactCard } from "../../content/envelope/payloads";

export interface VideoNoteRecording {
  path: string;
  side: number;
  durationMs: number;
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

export interface VideoNotes extends VideoNotePlayback {
  isVideoNoteSupported(): boolean;
  requestVideoNotePermissions(): Promise<boolean>;
  VideoNoteRecorder: ComponentType<
    Layer & { onSend(recording: VideoNoteRecording): void; onRecordingChange(recording: boolean): void }
  >;
}

export interface MediaLayerPorts {
  videoNotes?: VideoNotes;
  ContactPickSheet?: ComponentType<Layer & { onPick(contact: ContactCard): void }>;
  MediaGallery?: ComponentType<{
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
