/*
 * Lays out the shared bubble for visual media: a pressable frame around one column with the
 * pictures handed in as children, the caption and the footer. The column's fixed width makes the
 * text wrap to the pictures instead of widening the bubble. Who sent the message decides the tone,
 * the border and the footer's accent, while the message in captioned supplies the caption. The
 * caption is exported on its own as well, and takes its side inset from the caller.
 */
import type { ReactNode } from "react";
import type { ChatMessage } from "../../chatdata/model/message";
import { radius, spacing, useTheme } from "../../foundation/theme";
import { Pressable, type StyleProp, StyleSheet, View, type ViewStyle } from "../../foundation/trackedToolkit";
import type { KindBubbleProps } from "../bubbles/bubbleProps";
import { BubbleFooter } from "../bubbles/parts/BubbleFooter";
import { type BubbleMetaProps, MEDIA_INSET } from "../bubbles/parts/BubbleMeta";
import { bubbleTone } from "../chrome/tone";
import { RichText } from "../richText/RichText";

const FRAME_MARGIN = 2;
/**
 * The picture's corner is inset by the frame's padding, so subtracting that padding keeps both
 * curves concentric. Change the margin through FRAME_MARGIN, which feeds both.
 */
export const MEDIA_RADIUS = radius.lg - FRAME_MARGIN;

interface MediaFrameProps {
  bubble: KindBubbleProps;
  /** The width of the pictures, which the caption and the footer keep to. */
  width: number;
  captioned: ChatMessage;
  meta: Pick<BubbleMetaProps, "sentAt" | "sizeBytes" | "durationMs">;
  onPress?(): void;
  children: ReactNode;
}

/** The bubble around a photo, a video or an album: the pictures, then the caption and the footer. */
export function MediaFrame({ bubble, width, captioned, meta, onPress, children }: MediaFrameProps) {
  const { mine, statusGlyph, chips, onLongPress } = bubble;
  const tone = bubbleTone(useTheme().colors, mine);
  // For an own message this is false, which a style array skips.
  const border = !mine && { borderWidth: StyleSheet.hairlineWidth, borderColor: tone.border };
  return (
    <Pressable
      onPress={onPress}
      onLongPress={onLongPress}
      style={[styles.frame, { backgroundColor: tone.bg }, border]}
    >
      <View style={{ width }}>
        {children}
        <MediaCaption bubble={bubble} message={captioned} style={styles.inset} />
        <BubbleFooter
          meta={{ ...meta, statusGlyph, color: tone.muted, onAccent: mine }}
          reactions={chips}
          inset
          width={width}
        />
      </View>
    </Pressable>
  );
}

interface MediaCaptionProps {
  bubble: KindBubbleProps;
  message: ChatMessage;
  style?: StyleProp<ViewStyle>;
}

export function MediaCaption({ bubble, message: { body, entities }, style }: MediaCaptionProps) {
  // With an empty or missing body the whole view goes, or its top padding would leave a gap above
  // the footer.
  if (!body) return null;
  const { mine, highlight, onMentionPress } = bubble;
  return (
    <View style={[styles.caption, style]}>
      <RichText
        body={body}
        entities={entities}
        mine={mine}
        highlight={highlight}
        onMentionPress={onMentionPress}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  frame: {
    overflow: "hidden",
    padding: FRAME_MARGIN,
    paddingBottom: spacing.xs,
    borderRadius: radius.lg,
    userSelect: "none",
  },
  caption: { paddingTop: spacing.xs },
  inset: { paddingHorizontal: MEDIA_INSET },
});
