import type { ComponentType } from "react";
import type { ByPalette } from "../../foundation/theme";
import { BubbleRow } from "./BubbleRow";
import { LOG_BODY_INDENT, LogRow } from "./LogRow";
import { BUBBLE_GUTTER, bubbleAvatarOwner, type RowProps } from "./row";

export interface UnderBubble {
  alignEnd: boolean;
  /** The indent is measured from the side that the row is aligned to. */
  indent: number;
}

export interface MessageLook {
  Row: ComponentType<RowProps>;
  /** The sender's name stands at the bubble; when false, the row shows it. */
  senderAtBubble: boolean;
  /** The time and the ticks stand in the bubble's footer; when false, the row shows them. */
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
