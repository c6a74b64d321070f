/*
 * Draws the quoted message that a reply answers: a coloured bar, a thumbnail if there is one, then
 * the author over one line of text. One accent colour ties bar, author, quote icon and tinted
 * background together. The whole box can be pressed only if the caller gives a handler.
 */
import { useState } from "react";
import { fontSize, fontWeight, radius, spacing, useTheme } from "../../../foundation/theme";
import { Image, Pressable, StyleSheet, Text, View } from "../../../foundation/trackedToolkit";
import { IconQuote } from "../../../uikit/UiKit";
import { bubbleTone, peerColor } from "../../chrome/tone";

/** About 12 %, as the last byte of a hexadecimal colour. */
const TINT_ALPHA = "1F";
const THUMB_SIZE = 36;

export interface ReplyPreview {
  authorName: string;
  authorId?: string;
  snippet: string;
  /** The snippet is a fragment that the sender chose, not the message's beginning. */
  quote?: boolean;
  thumbPath?: string;
  onPress?(): void;
}

export function ReplyQuote(reply: ReplyPreview & { mine?: boolean; onLongPress?(): void }) {
  const { authorName, authorId, snippet, quote, thumbPath, onPress, onLongPress, mine = false } = reply;
  const { colors } = useTheme();
  // Turns true when the image cannot be loaded; the thumbnail is then removed and the texts move
  // up to the bar instead of leaving an empty square.
  const [thumbFailed, setThumbFailed] = useState(false);
  const tone = bubbleTone(colors, mine);
  // With an id the quote has the same colour as that person's name in BubbleHeader; without one it
  // falls back to the bubble's accent.
  const accent = authorId ? peerColor(colors, authorId) : tone.accent;
  // Appending the alpha works only if the accent is a six-digit hexadecimal colour: "#336699"
  // becomes "#3366991F". A short form or a named colour would give an invalid value.
  const style = [styles.quote, { backgroundColor: accent + TINT_ALPHA }];

  const content = (
    <>
      <View style={[styles.bar, { backgroundColor: accent }]} />
      {thumbPath && !thumbFailed ? (
        <Image
          source={{ uri: `file://${thumbPath}` }}
          resizeMode="cover"
          style={styles.thumb}
          onError={() => setThumbFailed(true)}
        />
      ) : null}
      <View style={styles.texts}>
        <Text numberOfLines={1} style={[styles.author, { color: accent }]}>
          {authorName}
        </Text>
        <View style={styles.snippetLine}>
          {quote && <IconQuote color={accent} size={fontSize.sm} />}
          <Text numberOfLines={1} style={[styles.snippet, { color: tone.text }]}>
            {snippet}
          </Text>
        </View>
      </View>
    </>
  );
  // Without a handler a plain View is used, so that a screen reader does not announce a button
  // that does nothing.
  if (!onPress) return <View style={style}>{content}</View>;
  return (
    <Pressable role="button" testID="reply-quote" onPress={onPress} onLongPress={onLongPress} style={style}>
      {content}
    </Pressable>
  );
}

/**
 * The bar has no height because the row stretches it to that of the content, and overflow clips it
 * to the rounded corners. The texts may shrink, so a long snippet is cut off within the bubble.
 */
const styles = StyleSheet.create({
  quote: {
    flexDirection: "row",
    gap: spacing.sm,
    maxWidth: "100%",
    marginBottom: spacing.xs,
    paddingRight: spacing.sm,
    borderRadius: radius.sm,
    overflow: "hidden",
  },
  bar: { width: 3 },
  thumb: { width: THUMB_SIZE, height: THUMB_SIZE, marginVertical: spacing.xs, borderRadius: radius.sm },
  texts: { flexShrink: 1, paddingVertical: spacing.xs },
  author: { fontSize: fontSize.sm, fontWeight: fontWeight.semibold },
  snippetLine: { flexDirection: "row", alignItems: "center", gap: spacing.xs },
  snippet: { flexShrink: 1, fontSize: fontSize.sm },
});
