import type { ReactNode, Ref } from "react";
import type { ChatMessage } from "../../chatdata/model/message";
import type { MentionCandidate } from "../../rendering/mentions/mentionCandidates";

/**
 * The emoji panel types through this handle. Both actions work at the input's selection, even while it has no
 * focus.
 */
export interface ComposerHandle {
  holdsRecording: boolean;
  insertText(text: string): void;
  deleteBackward(): void;
  focus(): void;
}

export interface ChatInputPanelProps {
  ref?: Ref<ComposerHandle>;
  /** Markdown, in which a mention reads "@" and its label. */
  draft: string;
  onDraftChange(text: string): void;
  /** Gets the draft with its mentions written as links. */
  onSend(text: string): void;
  sending: boolean;
  /**
   * This is called when the composer unmounts and forgets whom its mentions mean. It gets the draft with
   * mentions as links.
   */
  onPutAway?(text: string): void;

  editTarget: ChatMessage | null;
  onCancelEdit(): void;
  /** Not shown during an edit. */
  replyTarget: ChatMessage | null;
  replyAuthorName: string;
  onCancelReply(): void;

  /** Stands above everything else. */
  banner?: ReactNode;
  keyboardOpen: boolean;
  mentionCandidates: readonly MentionCandidate[] | null;

  /** Without it there is no attach button. */
  onAttach?(): void;
  hasAttachments: boolean;

  stickerPanelOpen?: boolean;
  /** Without it there is no button for the panel. */
  onStickerPanelChange?(open: boolean): void;

  /** Without it, as without a recorder, there is no microphone. Its failures are the owner's to report. */
  onSendVoice?(path: string, durationMs: number, waveform?: number[]): Promise<void>;
  onRecordingChange?(recording: boolean): void;
}
