/*
 * Shows a sticker message in one of three forms: a text plaque, a placeholder with a spinner, or
 * the animation. The form follows from what useStickerAnimation reports about the catalogue and
 * the file. The plaque is for a sticker the catalogue lacks for good, while the other two share a
 * frameless box of fixed size.
 */
import { stickerPreviewLabel } from "../../chatdata/previews/messagePreview";
import { findSticker } from "../../chatdata/stickers/stickerStore";
import { fontSize, makeStyles, radius, spacing, useTheme } from "../../foundation/theme";
import { ActivityIndicator, Text, View } from "../../foundation/trackedToolkit";
import { StickerView } from "../../platform/stickerView";
import { useDeviceCapabilities } from "../../uikit/device/devicePerformance";
import type { KindBubbleProps } from "../bubbles/bubbleProps";
import { BubbleMeta, useTimeInRow } from "../bubbles/parts/BubbleMeta";
import { Frameless, Plaque } from "../bubbles/parts/frames";
import { useStickerAnimation } from "./useStickerAnimation";

/**
 * Used for both the box and the animation, so the bubble keeps its size when the file arrives.
 */
export const STICKER_SIZE = 150;

type StickerBubbleProps = Pick<KindBubbleProps, "message" | "statusGlyph" | "onLongPress">;

export function StickerBubble({ message, statusGlyph, onLongPress }: StickerBubbleProps) {
  const { colors } = useTheme();
  const styles = useStyles();
  // "still" does not play by itself, "loop" repeats, and any other mode plays once without
  // looping.
  const { stickerAnimation: mode } = useDeviceCapabilities();
  const timeInRow = useTimeInRow();
  // The message may hold null here, while the hook takes a reference or undefined.
  const ref = message.sticker ?? undefined;
  const { known, resolving, animation } = useStickerAnimation(ref);
  const meta = { sentAt: message.sentAt, statusGlyph, color: colors.muted };

  // Both conditions are needed: while the catalogue may still bring the sticker, the code goes on
  // to the spinner, so that the plaque does not flash up first.
  if (!known && !resolving) {
    return (
      <Plaque onLongPress={onLongPress}>
        <Text style={styles.unknown}>{stickerPreviewLabel()}</Text>
        <BubbleMeta {...meta} />
      </Plaque>
    );
  }

  // Undefined until the catalogue has the sticker. The spinner then stands alone, and the label is
  // made without an emoji.
  const emoji = ref && findSticker(ref)?.emoji;
  const glyph = emoji ? <Text style={styles.emoji}>{emoji}</Text> : null;
  return (
    <Frameless onLongPress={onLongPress}>
      <View
        testID="sticker"
        accessibilityRole="image"
        accessibilityLabel={stickerPreviewLabel(emoji)}
        style={styles.box}
      >
        {animation ? (
          <StickerView
            animation={animation}
            size={STICKER_SIZE}
            autoPlay={mode !== "still"}
            loop={mode === "loop"}
            fallback={glyph}
          />
        ) : (
          <>
            {glyph}
            <ActivityIndicator color={colors.muted} />
          </>
        )}
      </View>
      {!timeInRow && (
        <View style={styles.pill}>
          <BubbleMeta {...meta} alignStart />
        </View>
      )}
    </Frameless>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  box: { width: STICKER_SIZE, height: STICKER_SIZE, alignItems: "center", justifyContent: "center" },
  emoji: { color: colors.ink, fontSize: 56 },
  pill: {
    position: "absolute",
    right: 0,
    bottom: 0,
    paddingHorizontal: spacing.sm,
    paddingVertical: 2,
    borderRadius: radius.pill,
    backgroundColor: colors.surface,
    opacity: 0.92,
  },
  unknown: { color: colors.muted, fontSize: fontSize.md },
}));
