import type { ComponentType } from "react";
import type { ByPalette } from "../../foundation/theme";
import { BubbleRow } from "./BubbleRow";
import { LogRow } from "./LogRow";
import type { RowProps } from "./row";

export interface MessageLook {
  Row: ComponentType<RowProps>;
  /** Otherwise the row names the author. */
  senderAtBubble: boolean;
  /** Otherwise the row shows the time and the ticks. */
  timeInFooter: boolean;
  /** A text has a background, a border and shaped corners. */
  framed: boolean;
}

export const MESSAGE_LOOKS: ByPalette<MessageLook> = {
  zuna: { Row: BubbleRow, senderAtBubble: true, timeInFooter: true, framed: true },
  console: { Row: LogRow, senderAtBubble: false, timeInFooter: false, framed: false },
};
