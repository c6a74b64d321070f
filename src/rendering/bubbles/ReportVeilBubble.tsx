/*
 * Covers a reported message until the viewer chooses to reveal it. The reported message is picked
 * first, then its look: a line of text in a plaque, or its picture blurred under a veil. Both
 * variants take the same props and labels, and both hand the reveal back to the caller, keeping no
 * state about it themselves.
 */
import type { ChatMessage } from "../../chatdata/model/message";
import { fontSize, fontWeight, makeStyles, radius, spacing } from "../../foundation/theme";
import { Image, Pressable, StyleSheet, Text } from "../../foundation/trackedToolkit";
import { BlurhashImage } from "../media/BlurhashImage";
import { ON_VEIL, Veil } from "../media/marks";
import { computePhotoBubbleSize, useMediaBoxWidth } from "../media/mediaBox";
import { pictureUriOf } from "../media/mediaStatus";
import type { KindBubbleProps } from "./bubbleProps";
import { Plaque } from "./parts/frames";
import { reportVeilLabels, reportVeilLook } from "./reportVeil";

const BLUR_RADIUS = 40;
const SCRIM_OPACITY = 0.45;

interface VeilProps {
  message: ChatMessage;
  onReveal?(): void;
  onLongPress?(): void;
}

/** Stands in for a message that the user has reported; in an album, for the first such message. */
export function ReportVeilBubble({ message, collage, onRevealVeil, onLongPress }: KindBubbleProps) {
  // Compares with undefined, so a `reportedAt` of 0 still counts as reported. Without an album, or
  // with no reported item in it, the message itself is used.
  const reported = collage?.find(({ reportedAt }) => reportedAt !== undefined) ?? message;
  // The capital letter is required: JSX would take a lowercase name for a built-in element.
  const Look = reportVeilLook(reported) === "plaque" ? VeilPlaque : BlurredMedia;
  return <Look message={reported} onReveal={onRevealVeil} onLongPress={onLongPress} />;
}

function VeilPlaque({ onReveal, onLongPress }: VeilProps) {
  const styles = useStyles();
  const { text, show } = reportVeilLabels();
  // The no-break space keeps the dot on the same line as the end of the note. The link is a Text
  // within a Text, so it flows and wraps as part of the sentence, and only it reveals the message.
  return (
    <Plaque onLongPress={onLongPress}>
      <Text style={styles.note}>
        {`${text}\u00a0· `}
        <Text accessibilityRole="link" style={styles.link} onPress={onReveal}>
          {show}
        </Text>
      </Text>
    </Plaque>
  );
}

/** Uses only what is on the device already, and starts no download. */
function BlurredMedia({ message, onReveal, onLongPress }: VeilProps) {
  const styles = useStyles();
  const { media } = message;
  const { text, show } = reportVeilLabels();
  // useMediaBoxWidth is a hook, so this line must run on every render and cannot move behind a
  // condition. The media may be missing, in which case both dimensions are passed as undefined.
  const size = computePhotoBubbleSize(media?.width, media?.height, useMediaBoxWidth());
  // Without a picture to show, the blurhash alone lies under the veil.
  const uri = pictureUriOf(message);
  // Later children are drawn over earlier ones: blurhash, blurred picture, then the veil with the
  // text and button. The outer Pressable handles a long press alone, so a tap on the picture
  // reveals nothing; that takes the button.
  return (
    <Pressable testID="blurred-media" onLongPress={onLongPress} style={[styles.box, size]}>
      <BlurhashImage hash={media?.blurhash} />
      {uri && (
        <Image source={{ uri }} resizeMode="cover" blurRadius={BLUR_RADIUS} style={StyleSheet.absoluteFill} />
      )}
      <Veil opacity={SCRIM_OPACITY}>
        <Text style={styles.caption}>{text}</Text>
        <Pressable accessibilityRole="button" onPress={onReveal} style={styles.button}>
          <Text style={styles.buttonText}>{show}</Text>
        </Pressable>
      </Veil>
    </Pressable>
  );
}

/**
 * `overflow: "hidden"` clips the picture, which fills the box absolutely, to the rounded corners.
 * The link resets the italics that it would otherwise inherit from the note around it.
 */
const useStyles = makeStyles(({ colors }) => ({
  note: { fontSize: fontSize.md, fontStyle: "italic", color: colors.muted },
  link: { fontStyle: "normal", fontWeight: fontWeight.semibold, color: colors.brand },
  box: {
    overflow: "hidden",
    borderWidth: StyleSheet.hairlineWidth,
    borderColor: colors.border,
    borderRadius: radius.lg,
    cursor: "auto",
    userSelect: "none",
  },
  caption: { paddingHorizontal: spacing.lg, color: ON_VEIL, fontSize: fontSize.sm, textAlign: "center" },
  button: {
    minHeight: 44,
    justifyContent: "center",
    marginTop: spacing.sm,
    paddingHorizontal: spacing.lg,
    borderWidth: 1,
    borderColor: "rgba(255,255,255,0.8)",
    borderRadius: radius.lg,
  },
  buttonText: { color: ON_VEIL, fontSize: fontSize.sm, fontWeight: fontWeight.semibold },
}));
