/*
 * Puts a text message into one speech bubble: the header it is given, the rich text, and a footer
 * when there is something to put in it.
 */
import { useTheme } from "../../foundation/theme";
import { bubbleTone } from "../chrome/tone";
import { RichText } from "../richText/RichText";
import type { KindBubbleProps } from "./bubbleProps";
import { BubbleFooter } from "./parts/BubbleFooter";
import { editedMark } from "./parts/editedMark";
import { BubbleFrame } from "./parts/frames";

export function TextBubble(props: KindBubbleProps) {
  const { message, mine, statusGlyph, continued, header, chips, highlight, onMentionPress } = props;
  const { body, entities, sentAt } = message;
  const color = bubbleTone(useTheme().colors, mine).muted;
  const prefix = editedMark(message);
  // A continued row leaves the time to the next one, so it drops the footer. A failed status, an
  // edited mark or reactions each bring it back, since they belong to this message alone.
  const hasFooter = !continued || message.status === "failed" || prefix !== undefined || chips !== undefined;

  return (
    <BubbleFrame place={props} tinted={mine} onLongPress={props.onLongPress}>
      {header}
      <RichText
        body={body}
        entities={entities}
        mine={mine}
        highlight={highlight}
        onMentionPress={onMentionPress}
      />
      {hasFooter && (
        <BubbleFooter meta={{ sentAt, statusGlyph, color, prefix, onAccent: mine }} reactions={chips} />
      )}
    </BubbleFrame>
  );
}
