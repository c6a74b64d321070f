/*
 * Draws a message made of a few emoji as large text without a frame, with the time and the edited
 * mark beneath it.
 */
import { useTheme } from "../../foundation/theme";
import { Text } from "../../foundation/trackedToolkit";
import { emojiOnlyCount } from "../../uikit/emoji/emojiText";
import type { KindBubbleProps } from "./bubbleProps";
import { BubbleMeta } from "./parts/BubbleMeta";
import { editedMark } from "./parts/editedMark";
import { Frameless } from "./parts/frames";

/**
 * The fewer the emoji, the larger they are: one is drawn at 56, two at 44. There is no entry
 * beyond three, so this bubble is meant for bodies with a count from one to three.
 */
const FONT_SIZE_BY_COUNT: Record<number, number> = { 1: 56, 2: 44, 3: 36 };

export function JumboEmoji({ message, statusGlyph, onLongPress }: KindBubbleProps) {
  const { colors } = useTheme();
  const fontSize = FONT_SIZE_BY_COUNT[emojiOnlyCount(message.body)];
  return (
    <Frameless onLongPress={onLongPress}>
      <Text style={{ fontSize, color: colors.ink }}>{message.body.trim()}</Text>
      <BubbleMeta
        sentAt={message.sentAt}
        statusGlyph={statusGlyph}
        color={colors.muted}
        prefix={editedMark(message)}
      />
    </Frameless>
  );
}
