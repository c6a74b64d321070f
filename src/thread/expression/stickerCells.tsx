/*
 * Draws a sticker in two places: as a button in the panel's grid, and as a small still picture
 * that stands for its pack. Both go through the same drawing component, which loads the animation
 * by the ids of pack and sticker and shows the sticker's emoji until it has one. The grid's
 * stickers play if the device's capabilities allow it, while the pack's picture never does.
 */
import { memo } from "react";
import { stickerPreviewLabel } from "../../chatdata/previews/messagePreview";
import type { Sticker, StickerPack } from "../../chatdata/stickers/stickerPacks";
import type { StickerRef } from "../../content/envelope/payloads";
import { makeStyles, radius, spacing, useTheme } from "../../foundation/theme";
import { Pressable, Text } from "../../foundation/trackedToolkit";
import { StickerView } from "../../platform/stickerView";
import { useStickerAnimation } from "../../rendering/stickers/useStickerAnimation";
import { useDeviceCapabilities } from "../../uikit/device/devicePerformance";

interface PackSticker {
  pack: StickerPack;
  sticker: Sticker;
  size: number;
}

/**
 * Skips rendering while its props are the same by identity, so the host must pass a stable onPick.
 * The art is smaller than the cell by spacing.sm, which leaves a rim where the pressed background
 * shows.
 */
export const StickerCell = memo(function StickerCell({
  pack,
  sticker,
  size,
  onPick,
}: PackSticker & { onPick(ref: StickerRef): void }) {
  const styles = useStyles();
  const { stickerPanelAutoplay } = useDeviceCapabilities();
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={stickerPreviewLabel(sticker.emoji)}
      hitSlop={0}
      onPress={() => onPick({ pack: pack.id, id: sticker.id })}
      style={({ pressed }) => [styles.cell, { width: size, height: size }, pressed && styles.pressed]}
    >
      <Art
        pack={pack}
        sticker={sticker}
        size={size - spacing.sm}
        emojiSize={32}
        plays={stickerPanelAutoplay}
      />
    </Pressable>
  );
});

/**
 * The first sticker stands for the pack. A pack without stickers gets no picture, and its tab
 * stays empty.
 */
export function PackThumb({ pack }: { pack: StickerPack }) {
  const [first] = pack.stickers;
  return first && <Art pack={pack} sticker={first} size={32} emojiSize={22} plays={false} />;
}

function Art({ pack, sticker, size, emojiSize, plays }: PackSticker & { emojiSize: number; plays: boolean }) {
  const { colors } = useTheme();
  const { animation } = useStickerAnimation({ pack: pack.id, id: sticker.id });
  // Serves both before the animation is there and as the fallback of the sticker's view. Its size
  // ignores the system's font scale, because the cell does not grow with it.
  const emoji = (
    <Text allowFontScaling={false} style={{ color: colors.ink, fontSize: emojiSize }}>
      {sticker.emoji}
    </Text>
  );
  return animation ? (
    <StickerView animation={animation} size={size} autoPlay={plays} loop={plays} fallback={emoji} />
  ) : (
    emoji
  );
}

const useStyles = makeStyles(({ colors }) => ({
  cell: { alignItems: "center", justifyContent: "center", borderRadius: radius.md },
  pressed: { backgroundColor: colors.surfaceMuted },
}));
