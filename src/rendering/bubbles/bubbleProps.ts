import type { ReactNode } from "react";
import type { ChatMessage } from "../../chatdata/model/message";
import type { ReactionSummary } from "../../chatdata/reactions/reactionRules";
import type { RowProps, RunPlace } from "../chrome/row";
import type { ChipsElement } from "./parts/BubbleFooter";
import type { ForwardPreview } from "./parts/ForwardLabel";
import type { ReplyPreview } from "./parts/ReplyQuote";

export interface MessageBubbleProps extends Omit<RowProps, "bubble" | "failed" | "firstOfRun" | "lastOfRun"> {
  firstOfRun?: boolean;
  lastOfRun?: boolean;
  /** The next row goes on with this one's text, and shows the time for both. */
  continued?: boolean;
  /** The messages of an album, oldest first. */
  collage?: readonly ChatMessage[];
  /** Search terms to mark in the text. */
  highlight?: readonly string[];
  replyPreview?: ReplyPreview;
  forwardPreview?: ForwardPreview;
  onLongPressMessage?(message: ChatMessage): void;
  onOpenMedia?(message: ChatMessage): void;
  onRetrySend?(message: ChatMessage): void;
  onCancelSend?(message: ChatMessage): void;
  reactions?: readonly ReactionSummary[];
  reactorName?(userId: string): string;
  onReactionPress?(emoji: string): void;
  onReactionLongPress?(emoji: string): void;
  onReactionMore?(): void;
  /** The user reported the message and has not asked to see it again. */
  veiled?: boolean;
  onRevealVeil?(): void;
}

/** Every kind of bubble gets these props, and uses those that it needs. */
export interface KindBubbleProps extends Omit<MessageBubbleProps, keyof RunPlace>, RunPlace {
  /** For the footer. Absent without reactions, and where they stand below the row. */
  chips?: ChipsElement;
  /** Only for a kind that draws its header inside. */
  header?: ReactNode;
}
