import type { ComponentType } from "react";
import type { ByPalette } from "../../foundation/theme";
import { BubbleRow } from "./BubbleRow";
import { LOG_BODY_INDENT, LogRow } from "./LogRow";
import { BUBBLE_GUTTER, bubbleAvatarOwner, type RowProps } from "./row";

export interface UnderBubble {
  alignEnd: boolean;
  /** From the side that it is aligned to. */
  indent: number;
}

export interface MessageLook {
  Row: ComponentType<RowProps>;
  /** Otherwise the row names the author. */
  senderAtBubble: boolean;
  /** Otherwise the row shows the time and the ticks. */
  timeInFooter: boolean;
  /** A text has a background, a border and shaped corners. */
  framed: boolean;
  /** Lines up with the bubble what hangs below the row. */
  underBubble(row: Pick<RowProps, "mine" | "author" | "self">): UnderBubble;
}

export const MESSAGE_LOOKS: ByPalette<MessageLook> = {
  zuna: {
    Row: BubbleRow,
    senderAtBubble: true,
    timeInFooter: true,
    framed: true,
    underBubble: (row) => ({ alignEnd: row.mine, indent: bubbleAvatarOwner(row) ? BUBBLE_GUTTER : 0 }),
  },
  console: {
    Row: LogRow,
    senderAtBubble: false,
    timeInFooter: false,
    framed: false,
    underBubble: () => ({ alignEnd: false, indent: LOG_BODY_INDENT }),
  },
};
