import type { ChatMessage, MessageRef } from "../../chatdata/model/message";

/** The gallery closes itself after each callback that leads out of it. */
export interface GalleryHost {
  conversationId: string;
  /** Names the peer of a direct chat. */
  chatTitle: string;
  readOnly?: boolean;
  onClose(): void;
  onReply(message: ChatMessage): void;
  onForward(message: ChatMessage): void;
  onShowInChat(message: ChatMessage): void;
  onMentionPress(userId: string): void;
}

export interface OpenGalleryProps extends GalleryHost {
  start: MessageRef;
}
