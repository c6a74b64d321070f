import type { ReactNode, Ref } from "react";
import type { ChatMessage } from "../../chatdata/model/message";
import type { MentionCandidate } from "../../rendering/mentions/mentionCandidates";

/** For keys that are not the keyboard's. Both act at the input's selection, also while it has no focus. */
export interface ComposerHandle {
  insertText(text: string): void;
  deleteBackward(): void;
}

export interface ChatInputPanelProps {
  ref?: Ref<ComposerHandle>;
  /** Markdown, in which a mention reads "@" and its label. */
  draft: string;
  onDraftChange(text: string): void;
  /** Gets the draft with its mentions written as links. */
  onSend(text: string): void;
  sending: boolean;
  /** The composer goes, and with it its memory of whom the labels mean: here is the draft with links. */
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
