import { messagePreviewText } from "../../chatdata/previews/boundPreview";
import { fontSize, fontWeight, lineHeight, useTheme } from "../../foundation/theme";
import { StyleSheet, Text } from "../../foundation/trackedToolkit";
import { bubbleTone } from "../chrome/tone";
import { RichText } from "../richText/RichText";
import type { KindBubbleProps } from "./bubbleProps";
import { BubbleFooter } from "./parts/BubbleFooter";
import { BubbleFrame } from "./parts/frames";

/** For a kind without a bubble of its own: says what the message is, as the chat list does, with its caption. */
export function PreviewBubble(props: KindBubbleProps) {
  const { message, collage = [message], statusGlyph, chips, highlight, onMentionPress } = props;
  const tinted = props.mine;
  const tone = bubbleTone(useTheme().colors, tinted);
  // The body is blanked so that the label names the kind and does not repeat a caption that is
  // drawn below.
  const label = messagePreviewText({ ...message, body: "" });
  // Keeps the album's order and skips items with an empty body. Text on anything other than media
  // is not shown here.
  const captioned = collage.filter(({ kind, body }) => kind === "media" && body);

  // An album of four reads as the label followed by "× 4"; a single message has no count.
  return (
    <BubbleFrame place={props} tinted={tinted} onLongPress={props.onLongPress}>
      <Text style={[styles.label, { color: tone.text }]}>
        {collage.length > 1 ? `${label} × ${collage.length}` : label}
      </Text>
      {captioned.map(({ msgId, body, entities }) => (
        <RichText
          key={msgId}
          body={body}
          entities={entities}
          mine={tinted}
          highlight={highlight}
          onMentionPress={onMentionPress}
        />
      ))}
      <BubbleFooter
        meta={{ sentAt: message.sentAt, statusGlyph, color: tone.muted, onAccent: tinted }}
        reactions={chips}
      />
    </BubbleFrame>
  );
}

/**
 * The colour is left out because it depends on the theme and the side, and is added where the
 * label is drawn.
 */
const styles = StyleSheet.create({
  label: { fontSize: fontSize.md, lineHeight: lineHeight.md, fontWeight: fontWeight.semibold },
});
